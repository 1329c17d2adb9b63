import QtQml 2.15

QtObject {
    property bool generating: false

    signal entropyUpdate(int progress)
    signal entropyReady(var nextSeed)
    signal entropyFailed()
    signal entropyCanceled()

    function isGenerating() { return generating }
    function generateEntropy() { generating = true; entropyUpdate(33) }
    function cancelEntropyGeneration() { generating = false; entropyCanceled() }
}
