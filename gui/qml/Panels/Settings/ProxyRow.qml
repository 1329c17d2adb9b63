import "../../Parts"

FormRow {
    labelWidth: 188
    controlWidth: 330
}
