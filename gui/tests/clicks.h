// A user who gives entropy.
#pragma once

#include <QApplication>
#include <QTest>

#include "gui/shared/entropymodel.h"
#include "gui/tests/application.h"

/// Null when none is to be seen.
inline Target* visibleTarget() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* const target = qobject_cast<Target*>(window); target && target->isVisible())
            return target;
    return nullptr;
}

/// Clicks somewhere in the circle, as people do.
inline void hitTarget() {
    const int off = static_cast<int>(arc4random_uniform(40));
    QTest::qWait(1 + static_cast<int>(arc4random_uniform(10)));
    QTest::mouseClick(visibleTarget(), Qt::LeftButton, {},
                      visibleTarget()->rect().center() + QPoint(off, 20 - off));
    QCoreApplication::processEvents();
}

/// A whole collection, which has been started. Answers the number of clicks.
inline int giveEntropy(const EntropyModel& model) {
    int hits = 0;
    while (model.isGenerating() && hits < 100 && await(visibleTarget)) {
        hitTarget();
        ++hits;
    }
    return hits;
}
