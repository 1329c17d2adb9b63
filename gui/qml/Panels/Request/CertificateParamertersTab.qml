import QtQuick 2.15
import QtQuick.Layouts 1.15
import twcomponents 2.0
import "../../Parts"

// Who the certificate is for.
TWScrollArea {
    id: form

    enum Subject { Arbitrary, Person, Attorney, Entrepreneur, Company }

    readonly property int subject: subjects.currentIndex
    readonly property bool isPerson: subject === CertificateParamertersTab.Person
    readonly property bool isAttorney: subject === CertificateParamertersTab.Attorney
    readonly property bool isEntrepreneur: subject === CertificateParamertersTab.Entrepreneur
    readonly property bool isCompany: subject === CertificateParamertersTab.Company

    readonly property var fields: ({
        surname: surname, givenName: givenName, commonName: commonName, organizationName: organization,
        organizationUnitName: division, position: position, stateName: region, localityName: locality,
        streetAddress: street, email: email, inn: inn, snils: snils, ogrn: ogrn, ogrnip: ogrnip
    })
    readonly property bool isValid: Object.values(fields).every(function(field) { return field.isValid })

    function save() {
        requestModel.subjectType = subject + 1
        requestModel.countryName = country.code
        for (var property in fields) requestModel[property] = fields[property].savedValue
    }

    // Rows for the review.
    function prepareForDataCheck() {
        var people = !isCompany, employees = !isCompany && !isEntrepreneur
        return [
            { name: qsTr("Surname"), value: surname.savedValue, modelVisible: people },
            { name: qsTr("Name middlename"), value: givenName.savedValue, modelVisible: people },
            { name: qsTr("Common name"), value: commonName.savedValue, modelVisible: true },
            { name: qsTr("Organization"), value: organization.savedValue, modelVisible: !isEntrepreneur },
            { name: qsTr("Subdivision"), value: division.savedValue, modelVisible: employees },
            { name: qsTr("Position"), value: position.savedValue, modelVisible: employees },
            { name: qsTr("Country"), value: country.currentText, modelVisible: true },
            { name: qsTr("Region"), value: region.savedValue, modelVisible: true },
            { name: qsTr("Locality"), value: locality.savedValue, modelVisible: true },
            { name: qsTr("Street, house"), value: street.savedValue, modelVisible: true },
            { name: qsTr("E-mail"), value: email.savedValue, modelVisible: true },
            { name: qsTr("INN"), value: inn.savedValue, modelVisible: true },
            { name: qsTr("SNILS"), value: snils.savedValue, modelVisible: people },
            { name: qsTr("OGRN"), value: ogrn.savedValue, modelVisible: !isPerson && !isEntrepreneur },
            { name: qsTr("ORGRNIP"), value: ogrnip.savedValue, modelVisible: isEntrepreneur }
        ]
    }

    function clear() {
        subjects.currentIndex = subjects.former = 0
        country.reset()
        requestModel.subjectType = 0
        requestModel.resetCountryName()
        for (var property in fields) {
            fields[property].value = ""
            requestModel["reset" + property[0].toUpperCase() + property.slice(1)]()
        }
    }

    function nameAfterPerson() { commonName.value = (givenName.value + " " + surname.value).trim() }

    spacing: 8

    TWText {
        Layout.fillWidth: true
        Layout.bottomMargin: 20
        wrapMode: Text.Wrap
        text: qsTr("Please fill in all the required fields. Note that the data in all the fields \n"
                   + "must be official without abbreviations")
    }
    FormRow {
        text: qsTr("Subejct type")
        labelWidth: 188
        controlWidth: 411
        TWComboBox {
            id: subjects

            property int former: 0

            model: [qsTr("Arbitrary type"), qsTr("Natural person"),
                    qsTr("Natural person with power of attorney from judical person"),
                    qsTr("Individual entrepreneur"), qsTr("Judical person")]
            onActivated: {
                if (index === former) return
                former = index
                if (!isCompany) inn.value = ""
                else if (!inn.value.startsWith("00")) inn.value = "00"
                if (!commonName.value && (isCompany || isPerson)) nameAfterPerson()
            }
        }
    }
    SubjectField {
        id: surname
        text: qsTr("Surname")
        shown: !isCompany
        required: isPerson || isAttorney || isEntrepreneur
        pattern: commonName.pattern
        maximumLength: 1024
        onValueChanged: if (isPerson) nameAfterPerson()
    }
    SubjectField {
        id: givenName
        text: qsTr("Name")
        shown: !isCompany
        required: surname.required
        pattern: commonName.pattern
        maximumLength: 512
        onValueChanged: if (isPerson) nameAfterPerson()
    }
    SubjectField {
        id: commonName
        text: qsTr("Common name")
        required: true
        pattern: /^$|[\w!#$'*,-.\/=\?\[\]\«\»][\w\s!#$'*,-.\/=\?\[\]\«\»]*[\w!#$'*,-.\/=\?\[\]\«\»]|\w/
        maximumLength: 1024
    }
    SubjectField {
        id: organization
        text: qsTr("Organization")
        shown: !isEntrepreneur
        required: isPerson
        pattern: position.pattern
        maximumLength: 128
    }
    SubjectField {
        id: division
        text: qsTr("Subdivision")
        shown: position.shown
        pattern: /^$|[\w+№-'\«\»][\w+№-\s'\«\»№-]*[\w+№-'\«\»№-]|\w/
        maximumLength: 128
    }
    SubjectField {
        id: position
        text: qsTr("Position")
        shown: !isCompany && !isEntrepreneur
        required: isAttorney
        pattern: /^$|[\w-'\«\»][\w-\s'\«\»]*[\w-'\«\»]|\w/
        maximumLength: 128
    }
    FormRow {
        text: qsTr("Country")
        labelWidth: 188
        controlWidth: 411
        CountryChoice { id: country }
    }
    SubjectField {
        id: region
        text: qsTr("Region")
        required: isAttorney || isCompany
        pattern: /^$|[\w'\«\»"%&+№.,:-][\w\s'\«\»"%&+№.,:-]*[\w'\«\»"%&+№.,:-]|\w/
        maximumLength: 128
    }
    SubjectField {
        id: locality
        text: qsTr("Locality")
        required: region.required
        pattern: region.pattern
        maximumLength: 128
    }
    SubjectField {
        id: street
        text: qsTr("Street, house")
        required: region.required
        pattern: /^$|[\w'\«\»"%&+№.,/:-][\w\s'\«\»"%&+№.,/:-]*[\w'\«\»"%&+№.,:-]|\w/
        maximumLength: 128
    }
    SubjectField {
        id: email
        text: qsTr("E-mail")
        shown: !isCompany
        pattern: /(?!.{129})([a-zA-Z0-9]((\.?[a-zA-Z0-9_*!#$%&'+/=?^`{}|~-])*[a-zA-Z0-9])?@[a-zA-Z0-9]((\.[a-zA-Z]|[a-zA-Z0-9-])*[a-zA-Z0-9])?)$/
        maximumLength: 128
        field.onFocusChanged: if (!field.focus) value = value.trim().replace(/[.-]$/, "")
    }
    SubjectField {
        id: inn
        text: qsTr("INN")
        required: isPerson || isAttorney || isCompany
        errorMessage: isCompany ? qsTr("00 and %1 digits").arg(10) : qsTr("%1 digits").arg(12)
        pattern: isCompany ? /00\d{10}/ : /^$|\d{12}/
        onValueChanged: if (isCompany && !value.startsWith("00")) value = "00" + value.slice(2)
    }
    SubjectField {
        id: snils
        text: qsTr("SNILS")
        shown: !isCompany
        required: isPerson || isEntrepreneur
        errorMessage: qsTr("%1 digits").arg(11)
        pattern: /^$|\d{11}/
    }
    SubjectField {
        id: ogrn
        text: qsTr("OGRN")
        shown: !isPerson && !isEntrepreneur
        required: isAttorney || isCompany
        errorMessage: qsTr("%1 digits").arg(13)
        pattern: /^$|\d{13}/
    }
    SubjectField {
        id: ogrnip
        text: qsTr("OGRNIP")
        shown: isEntrepreneur
        required: isEntrepreneur
        errorMessage: qsTr("%1 digits").arg(15)
        pattern: /^$|\d{15}/
    }
}
