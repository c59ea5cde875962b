include(GoogleTest)
include(PrecompiledHeaders)

add_library(quick_exit OBJECT EXCLUDE_FROM_ALL ${CMAKE_SOURCE_DIR}/tests/support/QuickExit.cpp)
target_link_libraries(quick_exit PRIVATE zelvar_warnings GTest::gtest)

# zelvar_batch(VARIABLE NAME): where ZELVAR_BATCH is set, replaces the folder's sources that the
# variable lists by files that include that many of them. CMake's own batches name each source by its
# absolute path, so that no second checkout finds their objects in the cache.
function(zelvar_batch variable name)
  # What Qt's moc reads, and what has definitions of its own, stays alone.
  if(NOT ZELVAR_BATCH OR CMAKE_AUTOMOC)
    return()
  endif()
  set(compiled "")
  set(count 0)
  foreach(source IN LISTS ${variable})
    get_source_file_property(definitions ${source} COMPILE_DEFINITIONS)
    if(definitions)
      list(APPEND compiled ${source})
      continue()
    endif()
    cmake_path(ABSOLUTE_PATH source NORMALIZE OUTPUT_VARIABLE path)
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${path})
    math(EXPR batch "${count} / ${ZELVAR_BATCH}")
    string(APPEND content${batch} "#include \"${path}\"\n")
    math(EXPR count "${count} + 1")
  endforeach()
  if(count EQUAL 0)
    return()
  endif()
  foreach(number RANGE ${batch})
    set(file ${CMAKE_CURRENT_BINARY_DIR}/${name}_batch${number}.cpp)
    file(CONFIGURE OUTPUT ${file} CONTENT "${content${number}}")
    list(APPEND compiled ${file})
  endforeach()
  set(${variable} ${compiled} PARENT_SCOPE)
endfunction()

# zelvar_component(NAME [DEPENDS targets...] [PRIVATE_DEPENDS targets...] [TEST_DEPENDS targets...]
#                       [TESTING_NAME name] [TESTING_DEPENDS targets...])
#
# Makes a library of the folder that calls it: every .cpp beside its CMakeLists.txt and in folders
# below, apart from tests/, testing/ and files named main.cpp. The files of testing/, fixtures that
# other folders' tests use too, become the library NAME_testing. The files of tests/ become the
# program NAME_tests, whose cases ctest knows one by one. Headers are included by their path from
# the root. PRIVATE_DEPENDS are for the folder's .cpp files: their flags reach no other folder.
function(zelvar_component name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "TESTING_NAME"
                        "DEPENDS;PRIVATE_DEPENDS;TEST_DEPENDS;TESTING_DEPENDS")
  foreach(target IN LISTS arg_DEPENDS arg_PRIVATE_DEPENDS)
    if(NOT TARGET ${target} AND NOT target MATCHES "^\\$")
      message(FATAL_ERROR "${name} stands before ${target}, which it depends on, in the root CMakeLists.txt")
    endif()
  endforeach()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  set(tests ${sources})
  set(testing ${sources})
  list(FILTER tests INCLUDE REGEX "^tests/")
  list(FILTER testing INCLUDE REGEX "^testing/")
  list(FILTER sources EXCLUDE REGEX "(^|/)tests/|(^|/)testing/|(^|/)main\\.cpp$")

  if(sources)
    zelvar_batch(sources ${name})
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${arg_DEPENDS}
                                  PRIVATE ${arg_PRIVATE_DEPENDS} zelvar_warnings)
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
    zelvar_precompile(${name})
  else()
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${arg_DEPENDS})
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR})
  endif()

  if(testing)
    if(NOT arg_TESTING_NAME)
      set(arg_TESTING_NAME ${name}_testing)
    endif()
    zelvar_batch(testing ${arg_TESTING_NAME})
    add_library(${arg_TESTING_NAME} STATIC ${testing})
    target_link_libraries(${arg_TESTING_NAME} PUBLIC ${name} ${arg_TESTING_DEPENDS}
                                              PRIVATE zelvar_warnings)
    zelvar_precompile(${arg_TESTING_NAME} TESTS)
    list(APPEND arg_TEST_DEPENDS ${arg_TESTING_NAME})
  endif()

  if(tests)
    zelvar_tests(${name}_tests SOURCES ${tests} DEPENDS ${name} ${arg_TEST_DEPENDS})
  endif()
endfunction()

# zelvar_tests(NAME SOURCES files... DEPENDS targets...): one test program with GoogleTest's main.
function(zelvar_tests name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;DEPENDS")
  zelvar_batch(arg_SOURCES ${name})
  add_executable(${name} ${arg_SOURCES})
  # A dependency may bring a main() of its own; the plain one is only taken when none did.
  target_link_libraries(${name} PRIVATE ${arg_DEPENDS} base_testing quick_exit zelvar_warnings
                                        GTest::gmock_main GTest::gmock GTest::gtest)
  zelvar_precompile(${name} TESTS)
  # Test bodies are long and run once: optimising them further costs more than it saves.
  target_compile_options(${name} PRIVATE $<$<CONFIG:Release>:-O1>)
  # Disabled tests are programs that other tests start. On a busy machine, the longest simulations take
  # minutes under the sanitizers.
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 300
                       TEST_FILTER "-*.DISABLED_*"
                       PROPERTIES TIMEOUT 900 ENVIRONMENT "QT_QPA_PLATFORM=offscreen")
endfunction()
