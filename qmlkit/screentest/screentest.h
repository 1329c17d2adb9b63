// Looks at screens for what their users would stumble over, and photographs them for people to
// judge. For tests/NAME_screens.cpp of any program, which kvr_screens() builds and runs once for
// each look:
//
//     if (!screentest::prepare()) GTEST_SKIP() << "no OpenGL here";
//     screentest::Inspector inspector;
//     ... load a screen in the language and the theme of the look, then for each of its states ...
//     EXPECT_EQ(inspector.look(window, "main-window"), "");
#pragma once

#include <string>

class QQuickWindow;

namespace screentest {

/// Chooses how Qt Quick draws, once the application object stands. False: not possible here.
bool prepare();

/// The look that this run is about.
bool isRussian();
bool isDark();

/// One at a time, from before the first screen loads.
class Inspector {
public:
    Inspector();
    Inspector(const Inspector&) = delete;
    Inspector& operator=(const Inspector&) = delete;
    ~Inspector();

    /// What is wrong with what the window shows, or with the modal dialog in it, one fault a line:
    /// warnings of Qt and QML since the last look, texts that are cut off (cells of tables may be),
    /// controls without an accessible name, and controls that Tab never reaches. Waits for
    /// animations to end, and moves the focus. The picture goes into the folder that SCREENSHOTS
    /// names.
    std::string look(QQuickWindow& window, const std::string& picture);
};

}  // namespace screentest
