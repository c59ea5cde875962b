# How every file is compiled: C++20, warnings are errors, one object cache for all build folders.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)

# One code model for libraries and programs, because they share precompiled headers.
add_compile_options(-fPIC -pipe)
# Programs name their sources by the path from the root: an object that the cache has from another
# checkout would lead a debugger, or the reader of a failed test, there.
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
# Debug information is more than half of a build folder; packed, it is half of that.
add_link_options(-fuse-ld=lld -Wl,--compress-debug-sections=zlib)

set(ZELVAR_BATCH "" CACHE STRING "How many sources are compiled at a time; none for each alone")
set(ZELVAR_SANITIZE "" CACHE STRING "Sanitizers, comma separated: address,undefined or thread")

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Debug)
endif()
set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1 -DNDEBUG")

find_program(ZELVAR_CCACHE ccache)
if(ZELVAR_CCACHE)
  # Relative paths let two checkouts share their objects. The sloppiness is what ccache asks for
  # before it accepts precompiled headers; with more of it, a header that is saved while files that
  # include it compile would stay in the cache with objects of its old content.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1
      CCACHE_SLOPPINESS=pch_defines,time_macros
      ${ZELVAR_CCACHE})
  add_compile_options(-fpch-preprocess)
endif()

# What our own code must satisfy; generated and foreign code is not held to it.
# The last line's warnings are false alarms of GCC 12 inside a precompiled std::string. In a batch of
# sources, GCC takes all of them for headers, where other rules hold for unnamed namespaces.
add_library(zelvar_warnings INTERFACE)
target_compile_options(zelvar_warnings INTERFACE
    -Wall -Wextra -Werror -Wno-missing-field-initializers -Wnon-virtual-dtor
    $<$<BOOL:${ZELVAR_BATCH}>:-Wno-subobject-linkage>
    -Wno-restrict -Wno-array-bounds -Wno-stringop-overflow -Wno-stringop-overread)

if(ZELVAR_SANITIZE)
  add_compile_options(-fsanitize=${ZELVAR_SANITIZE} -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${ZELVAR_SANITIZE})
  if(ZELVAR_SANITIZE MATCHES undefined)
    add_compile_options(-fno-sanitize-recover=undefined)
    # Instrumented code is slow to optimise; the sanitizers find more in code that isn't.
    set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
    # The relocations of their tables would be a third of each program.
    add_link_options(-no-pie)
  endif()
endif()
