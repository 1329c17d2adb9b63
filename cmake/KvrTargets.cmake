# What every deliverable's CMakeLists.txt uses to declare its folders, tests and benchmarks.
# Sources are found by folder, so a new file needs no entry in a list.

find_package(GTest REQUIRED)
find_package(nlohmann_json REQUIRED)

# All benchmarks, built by ./dev bench and not by default.
add_custom_target(benchmarks)

# kvr_folder(target folder): the sources of one folder, without its subfolders, as an object library.
function(kvr_folder target folder)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.cpp)
    add_library(${target} OBJECT ${sources})
endfunction()

# kvr_machine_file(file path): what administrators may change. Installing again keeps theirs.
function(kvr_machine_file file path)
    cmake_path(GET path PARENT_PATH folder)
    cmake_path(GET path FILENAME name)
    install(CODE "
        if(EXISTS \"\$ENV{DESTDIR}${path}\")
            message(STATUS \"Keeping: \$ENV{DESTDIR}${path}\")
        else()
            file(INSTALL \"${CMAKE_CURRENT_SOURCE_DIR}/${file}\" DESTINATION \"${folder}\" RENAME \"${name}\")
        endif()" COMPONENT system EXCLUDE_FROM_ALL)
endfunction()

# kvr_tests(deliverable libraries...): every tests/NAME_test.cpp becomes the test "deliverable.NAME".
function(kvr_tests deliverable)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/tests/*_test.cpp)
    foreach(source ${sources})
        get_filename_component(name ${source} NAME_WE)
        string(REGEX REPLACE "_test$" "" name ${name})
        set(target ${deliverable}_${name}_test)
        add_executable(${target} ${source})
        target_link_libraries(${target} PRIVATE ${ARGN} GTest::gmock_main nlohmann_json::nlohmann_json)
        target_compile_definitions(${target} PRIVATE
            TEST_DATA="${CMAKE_CURRENT_SOURCE_DIR}/tests" TESTBED="${PROJECT_SOURCE_DIR}/testbed")
        add_test(NAME ${deliverable}.${name} COMMAND ${target})
        set_tests_properties(${deliverable}.${name} PROPERTIES
            ENVIRONMENT "KVR_KEYS_FILE=${PROJECT_SOURCE_DIR}/common/keys.conf")
    endforeach()
endfunction()

# kvr_installed_test(folder library options...): builds and runs the folder's tests/installed.cpp as
# others would, with pkg-config.
function(kvr_installed_test folder library)
    add_test(NAME ${folder}.installed COMMAND ${PROJECT_SOURCE_DIR}/cmake/installed
        ${PROJECT_BINARY_DIR} ${folder} ${library}
        ${CMAKE_CURRENT_SOURCE_DIR}/tests/installed.cpp ${CMAKE_CXX_COMPILER} -std=c++20
        ${ARGN} $<$<BOOL:${KVR_SANITIZE}>:-fsanitize=address,undefined> COMMAND_EXPAND_LISTS)
endfunction()

# kvr_benchmark(name libraries...): bench/NAME*.cpp become one program for ./dev bench NAME.
function(kvr_benchmark name)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/bench/${name}*.cpp)
    add_executable(bench_${name} EXCLUDE_FROM_ALL ${sources})
    target_link_libraries(bench_${name} PRIVATE ${ARGN})
    set_target_properties(bench_${name} PROPERTIES
        OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bench)
    add_dependencies(benchmarks bench_${name})
endfunction()
