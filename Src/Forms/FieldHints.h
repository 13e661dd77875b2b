#pragma once

#include <functional>

#include <QObject>
#include <QPalette>

namespace Tarvo {

class IStringExpand;

// The hint of a field is its text as a run will see it, with variables replaced but passwords hidden. A text
// that cannot be expanded gives the reason, on light red.
class TFieldHints : public QObject {
 public:
  TFieldHints(QObject* parent, const IStringExpand* expander) : QObject(parent), FExpander(expander) {}

  void Watch(QWidget& field);  // one for text, or a box with such a field
  void SetOnShowHint(std::function<void(QString& hint)> change) { FOnShowHint = std::move(change); }

 private:
  bool eventFilter(QObject* object, QEvent* event) override;
  QString GetHint(const QString& text, bool& isError) const;

  const IStringExpand* const FExpander;
  std::function<void(QString& hint)> FOnShowHint;
};

}  // namespace Tarvo
