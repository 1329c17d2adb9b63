.pragma library

// Where one of the kit's drawings lies: "base_key" is the file base/base_key.svg.
function address(name) {
    return name ? "qrc:/icons/icons_2.0/16x16/" + name.split("_")[0] + "/" + name + ".svg" : ""
}
