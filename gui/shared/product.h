// What the small programs say about their makers. In QML it is called Product.
#pragma once

#include <QObject>

#include "core/messages/product.h"

class Product : public QObject {
    Q_OBJECT

    Q_PROPERTY(QString website READ website CONSTANT)
    Q_PROPERTY(QString supportEmail READ supportEmail CONSTANT)

public:
    static Product* instance() {
        static Product product;
        return &product;
    }

    QString website() const { return kvr::messages::website(); }
    QString supportEmail() const { return kvr::messages::support_email(); }
};
