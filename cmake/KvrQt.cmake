# What the graphical deliverables use to pack files into themselves.

# kvr_resource(variable folder prefix patterns...): the folder's files, with its subfolders, as a Qt
# resource under that prefix. The variable gets the source to add to a target.
function(kvr_resource variable folder prefix)
    list(TRANSFORM ARGN PREPEND ${folder}/)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS ${ARGN})
    set(entries)
    foreach(file ${files})
        file(RELATIVE_PATH name ${folder} ${file})
        string(APPEND entries "<file alias=\"${name}\">${file}</file>\n")
    endforeach()
    set(list ${CMAKE_CURRENT_BINARY_DIR}/${variable}.qrc)
    file(CONFIGURE OUTPUT ${list} CONTENT "<RCC><qresource prefix=\"${prefix}\">\n${entries}</qresource></RCC>\n")
    qt5_add_resources(source ${list})
    set(${variable} ${source} PARENT_SCOPE)
endfunction()
