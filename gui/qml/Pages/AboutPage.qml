import twcomponents 2.0
import QmlExecutor 1.0

TWAbout {
    readonly property string mailbox: Executor.supportEmail

    productNameText: "Kavrel Velt Client"
    versionText: Executor.appVersion
    siteText: "%1 <a href=\"%2\">%2</a>".arg(new Date().getFullYear()).arg(Executor.website)
    feedbackTextItem {
        text: "<a href=\"mail\">%1</a>".arg(mailbox)
        onLinkActivated: Executor.openMailClient(mailbox, "Technical support request", "")
    }
}
