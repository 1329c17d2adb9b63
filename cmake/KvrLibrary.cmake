# A deliverable library: its folders as object libraries, the shared library itself, the same objects with
# their hidden names for tests, and what outsiders need to build with it.
#
# kvr_library(name VERSION x.y.z DESCRIPTION text
#     [FOLDERS folder...]       sources by folder; "." when left out. A folder without sources is passed over
#     [LIBRARIES library...]    what its sources use
#     [PUBLIC library...]       those of ours that its headers need as well
#     [REQUIRES package...]     pkg-config names of what its headers need
#     [OBJECTS target...]       object libraries that become part of it
#     [INCLUDE folder]          its public headers, included from there; without it they are installed by
#                               path, "k4proto/client.h" for instance
#     [EXPORTS file])           a version script; calls within the library then stay there
#
# Installing gives a component of the library's name, NAME.pc for pkg-config and a CMake package NAME with
# the target kvr::NAME.
include(CMakePackageConfigHelpers)

function(kvr_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "VERSION;DESCRIPTION;INCLUDE;EXPORTS"
        "FOLDERS;LIBRARIES;PUBLIC;REQUIRES;OBJECTS")
    if(NOT arg_FOLDERS)
        set(arg_FOLDERS .)
    endif()
    list(TRANSFORM arg_OBJECTS REPLACE "(.+)" "$<TARGET_OBJECTS:\\1>" OUTPUT_VARIABLE objects)
    foreach(folder ${arg_FOLDERS})
        file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.cpp)
        if(sources)
            string(MAKE_C_IDENTIFIER "${name}_${folder}" part)
            kvr_folder(${part} ${folder})
            target_link_libraries(${part} PRIVATE ${arg_LIBRARIES} ${arg_PUBLIC})
            if(arg_INCLUDE)
                target_include_directories(${part} PRIVATE ${arg_INCLUDE})
            endif()
            list(APPEND objects $<TARGET_OBJECTS:${part}>)
        endif()
    endforeach()

    add_library(${name} SHARED ${objects})
    string(REGEX MATCH "^[0-9]+" major ${arg_VERSION})
    set_target_properties(${name} PROPERTIES VERSION ${arg_VERSION} SOVERSION ${major})
    if(arg_EXPORTS)
        set(map ${CMAKE_CURRENT_SOURCE_DIR}/${arg_EXPORTS})
        target_link_options(${name} PRIVATE LINKER:--version-script=${map} LINKER:-Bsymbolic-functions)
        set_target_properties(${name} PROPERTIES LINK_DEPENDS ${map})
    endif()
    add_library(${name}_internal STATIC EXCLUDE_FROM_ALL ${objects})
    target_link_libraries(${name} PUBLIC ${arg_PUBLIC} PRIVATE ${arg_LIBRARIES})
    target_link_libraries(${name}_internal PUBLIC ${arg_PUBLIC} ${arg_LIBRARIES})
    if(arg_INCLUDE)
        foreach(target ${name} ${name}_internal)
            target_include_directories(${target} INTERFACE
                $<BUILD_INTERFACE:${CMAKE_CURRENT_SOURCE_DIR}/${arg_INCLUDE}>)
        endforeach()
        install(DIRECTORY ${arg_INCLUDE}/ TYPE INCLUDE COMPONENT ${name})
    else()
        target_compile_features(${name} INTERFACE cxx_std_20)  # the others have headers for C
    endif()

    set(package ${CMAKE_INSTALL_LIBDIR}/cmake/${name})
    set(headers ${CMAKE_INSTALL_INCLUDEDIR})
    if(NOT arg_INCLUDE)
        list(APPEND headers ${CMAKE_INSTALL_INCLUDEDIR}/kvr)
    endif()
    install(TARGETS ${name} EXPORT ${name} COMPONENT ${name} INCLUDES DESTINATION ${headers})
    install(EXPORT ${name} NAMESPACE kvr:: FILE ${name}-targets.cmake DESTINATION ${package}
        COMPONENT ${name})

    set(requires ${arg_REQUIRES} ${arg_PUBLIC})
    set(config "include(CMakeFindDependencyMacro)\n")
    foreach(library ${arg_LIBRARIES} ${arg_PUBLIC})
        if(TARGET ${library}_internal)
            string(APPEND config "find_dependency(${library})\n")
        endif()
    endforeach()
    string(APPEND config "include(\${CMAKE_CURRENT_LIST_DIR}/${name}-targets.cmake)\n")
    if(arg_REQUIRES)
        list(JOIN arg_REQUIRES " " packages)
        string(APPEND config "find_dependency(PkgConfig)\n"
            "pkg_check_modules(${name}_requires REQUIRED IMPORTED_TARGET ${packages})\n"
            "target_link_libraries(kvr::${name} INTERFACE PkgConfig::${name}_requires)\n")
    endif()
    file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/${name}-config.cmake "${config}")
    write_basic_package_version_file(${CMAKE_CURRENT_BINARY_DIR}/${name}-config-version.cmake
        VERSION ${arg_VERSION} COMPATIBILITY SameMajorVersion)
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${name}-config.cmake
        ${CMAKE_CURRENT_BINARY_DIR}/${name}-config-version.cmake DESTINATION ${package} COMPONENT ${name})

    list(JOIN requires " " requires)
    # Found from where the file lies, so the installed folder may move.
    cmake_path(RELATIVE_PATH CMAKE_INSTALL_PREFIX BASE_DIRECTORY ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig
        OUTPUT_VARIABLE prefix)
    file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/${name}.pc
"prefix=\${pcfiledir}/${prefix}
Name: ${name}
Description: ${arg_DESCRIPTION}
Version: ${arg_VERSION}
Requires: ${requires}
Cflags: -I\${prefix}/${CMAKE_INSTALL_INCLUDEDIR} -I\${prefix}/${CMAKE_INSTALL_INCLUDEDIR}/kvr
Libs: -L\${prefix}/${CMAKE_INSTALL_LIBDIR} -l${name}
")
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${name}.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig
        COMPONENT ${name})
endfunction()

# kvr_headers(library folder file...): public headers of a library, installed by their path.
function(kvr_headers library folder)
    cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${PROJECT_SOURCE_DIR}
        OUTPUT_VARIABLE home)
    list(TRANSFORM ARGN PREPEND ${folder}/)
    install(FILES ${ARGN} DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/kvr/${home}/${folder} COMPONENT ${library})
endfunction()
