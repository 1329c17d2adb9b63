import twcomponents 2.0
import QmlExecutor 1.0

TWAbout {
    width: 700
    height: 420
    productNameText: "Kavrel Velt Client"
    versionText: Executor.appVersion
}
