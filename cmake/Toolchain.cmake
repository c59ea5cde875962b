# How every file is compiled: C++20, warnings are errors, one object cache for all build folders.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)

set(ZELVAR_SANITIZE "" CACHE STRING "Sanitizers, comma separated: address,undefined or thread")

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Debug)
endif()
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")

find_program(ZELVAR_CCACHE ccache)
if(ZELVAR_CCACHE)
  # Relative paths let two checkouts share their objects.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
      ${ZELVAR_CCACHE})
endif()

# What our own code must satisfy; generated and foreign code is not held to it.
add_library(zelvar_warnings INTERFACE)
target_compile_options(zelvar_warnings INTERFACE
    -Wall -Wextra -Werror -Wno-missing-field-initializers -Wnon-virtual-dtor)

if(ZELVAR_SANITIZE)
  add_compile_options(-fsanitize=${ZELVAR_SANITIZE} -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${ZELVAR_SANITIZE})
  if(ZELVAR_SANITIZE MATCHES undefined)
    add_compile_options(-fno-sanitize-recover=undefined)
  endif()
endif()
