// A text of several lines in a fixed space. What does not fit is cut with an ellipsis, or the text
// is printed smaller first.
#pragma once

#include <QFrame>
#include <QString>

class ElidedLabel : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText)
    Q_PROPERTY(bool isElided READ isElided)

public:
    ElidedLabel(const QString& text, QWidget* parent, bool allowEliding);

    const QString& text() const { return text_; }
    void setText(const QString& text);
    bool isElided() const { return isElided_; }
    /// False: the font may shrink to half its size before anything is cut.
    void setAllowEliding(bool allow) { allowEliding_ = allow; }

signals:
    void elisionChanged(bool elided);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool draw(QPainter& painter) const;

    bool allowEliding_;
    bool isElided_ = false;
    QString text_;
};
