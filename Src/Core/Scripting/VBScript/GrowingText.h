#pragma once

#include <utility>

#include <QString>

namespace Tarvo::VBScript {

// The text to which a script has added last. Copied each time, a long text would take time with the square of
// its length, so two texts take turns. A variable of the host still shares the newer one, which would be
// copied to grow. But it has given up the one before, and that grows where it stands.
class TGrowingText {
 public:
  static constexpr qsizetype ShortestLength = 1000;  // a shorter text is quickly copied

  QString Add(const QString& text, const QString& more) {
    const bool isLast = text.constData() == FText.constData() && text.size() == FText.size();
    QString longer = isLast && FTextBefore.isDetached() ? std::exchange(FTextBefore, {}) : QString();
    longer += QStringView(text).sliced(longer.size());
    longer += more;
    FTextBefore = isLast ? FText : QString();
    return FText = longer;
  }

 private:
  QString FText, FTextBefore;  // the first one begins with the second one
};

}  // namespace Tarvo::VBScript
