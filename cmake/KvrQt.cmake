# What graphical deliverables use: files and translations packed into themselves, and tests that look at
# their screens.

# kvr_resource(variable folder prefix patterns...): the folder's files, with its subfolders, as a Qt
# resource under that prefix. The variable gets the source to add to a target.
function(kvr_resource variable folder prefix)
    list(TRANSFORM ARGN PREPEND ${folder}/)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS ${ARGN})
    kvr_pack(source ${variable} ${folder} ${prefix} ${files})
    set(${variable} ${source} PARENT_SCOPE)
endfunction()

function(kvr_pack variable name folder prefix)
    set(entries)
    foreach(file ${ARGN})
        file(RELATIVE_PATH alias ${folder} ${file})
        string(APPEND entries "<file alias=\"${alias}\">${file}</file>\n")
    endforeach()
    set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}.qrc)
    file(CONFIGURE OUTPUT ${list} CONTENT "<RCC><qresource prefix=\"${prefix}\">\n${entries}</qresource></RCC>\n")
    qt5_add_resources(source ${list})
    kvr_compile(compiled ${name} ${list} ${ARGN})
    set(${variable} ${source} ${compiled} PARENT_SCOPE)
endfunction()

# kvr_compile(variable name list files...): what Qt makes of the list's screens and scripts, so that no start
# of a program has to.
function(kvr_compile variable name list)
    list(FILTER ARGN INCLUDE REGEX "\\.(qml|js)$")
    set(units)
    foreach(file ${ARGN})
        list(LENGTH units number)
        set(unit ${CMAKE_CURRENT_BINARY_DIR}/${name}_${number}.cpp)
        add_custom_command(OUTPUT ${unit} DEPENDS ${file} ${list} VERBATIM
            COMMAND qmlcachegen --resource=${list} ${file} -o ${unit})
        list(APPEND units ${unit})
    endforeach()
    if(units)
        set(loader ${CMAKE_CURRENT_BINARY_DIR}/${name}_qmlcache_loader.cpp)
        add_custom_command(OUTPUT ${loader} DEPENDS ${list} VERBATIM
            COMMAND qmlcachegen --resource-file-mapping=${name}_compiled.qrc=${name}.qrc ${list} -o ${loader})
        list(APPEND units ${loader})
        find_package(Qt5 5.15 REQUIRED COMPONENTS Qml)
        set_source_files_properties(${units} PROPERTIES SKIP_AUTOGEN ON INCLUDE_DIRECTORIES "${Qt5Qml_INCLUDE_DIRS}")
    endif()
    set(${variable} ${units} PARENT_SCOPE)
endfunction()

# kvr_translations(variable deliverable sources...): translations/*.ts as a Qt resource under
# /translations, for the texts that files in the source folders mark with qsTr() or tr(). After adding
# one, build the target update_translations and complete the files: a test wants them whole.
# English, the language of the sources, has catalogues only for what needs other words.
function(kvr_translations variable deliverable)
    set(folder ${CMAKE_CURRENT_SOURCE_DIR}/translations)
    set(compiled)
    file(GLOB catalogues CONFIGURE_DEPENDS ${folder}/*.ts)
    foreach(catalogue ${catalogues})
        get_filename_component(name ${catalogue} NAME_WE)
        set(output ${CMAKE_CURRENT_BINARY_DIR}/translations/${name}.qm)
        add_custom_command(OUTPUT ${output} DEPENDS ${catalogue} VERBATIM
            COMMAND lrelease -silent ${catalogue} -qm ${output})
        list(APPEND compiled ${output})
    endforeach()
    kvr_pack(source ${variable} ${CMAKE_CURRENT_BINARY_DIR} / ${compiled})
    set(${variable} ${source} PARENT_SCOPE)

    set(whole ${catalogues})
    list(FILTER whole EXCLUDE REGEX "_en\\.ts$")
    set(update lupdate -silent -locations none -no-obsolete -I ${PROJECT_SOURCE_DIR} ${ARGN} -ts)
    add_custom_target(update_${deliverable}_translations
        COMMAND ${update} ${whole} WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR} VERBATIM)
    add_dependencies(update_translations update_${deliverable}_translations)  # of core/po
    add_test(NAME ${deliverable}.translations WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
        COMMAND ${PROJECT_SOURCE_DIR}/cmake/translated "${catalogues}" ${update})
endfunction()

# kvr_program_tests(deliverable libraries...): kvr_tests for graphical programs. Without the right to have a
# machine of its own, a test must not count as passed.
function(kvr_program_tests)
    kvr_tests(${ARGV} Qt5::Test)
    get_property(tests DIRECTORY PROPERTY TESTS)
    set_tests_properties(${tests} PROPERTIES SKIP_REGULAR_EXPRESSION "SKIPPED ]")
    set_property(TEST ${tests} APPEND PROPERTY ENVIRONMENT
        "LSAN_OPTIONS=suppressions='${PROJECT_SOURCE_DIR}/gui/tests/leaks':print_suppressions=0")
endfunction()

# kvr_screens(deliverable name libraries...): tests/NAME_screens.cpp looks at screens with
# qmlkit/screentest, on displays of its own. Its pictures lie in build/*/screens/DELIVERABLE-NAME.
function(kvr_screens deliverable name)
    set(target ${deliverable}_${name}_screens)
    add_executable(${target} tests/${name}_screens.cpp)
    target_link_libraries(${target} PRIVATE ${ARGN} kit_screentest GTest::gtest_main)
    foreach(way software-1x-en-light software-1x-ru-dark software-2x-ru-light opengl-1x-en-dark)
        string(REGEX MATCH "[0-9]" scale ${way})
        set(test ${deliverable}.${name}-${way})
        add_test(NAME ${test} COMMAND ${PROJECT_SOURCE_DIR}/cmake/display $<TARGET_FILE:${target}>)
        set_tests_properties(${test} PROPERTIES ENVIRONMENT
            "LOOK=${way};QT_SCALE_FACTOR=${scale};SCREENSHOTS=${PROJECT_BINARY_DIR}/screens/${deliverable}-${name}/${way}")
    endforeach()
endfunction()
