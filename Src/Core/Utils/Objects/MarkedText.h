#pragma once

#include <functional>
#include <vector>

#include <QString>

namespace Tarvo {

// Whether something in the text can be taken for a reference to a variable.
bool MayHoldReferences(QStringView text);

// A text that knows which parts of it are data: what has come from outside of the project, such as the name
// of a file. A percent sign in data is a percent sign, wherever the text goes.
class TMarkedText {
 public:
  TMarkedText() = default;
  TMarkedText(QString text) : FText(std::move(text)) {}  // NOLINT(runtime/explicit) no data
  static TMarkedText Data(const QString& text);          // needs no mark where it holds no references

  const QString& GetText() const { return FText; }
  bool HasData() const { return !FData.empty(); }
  bool operator==(const TMarkedText& other) const { return FText == other.FText; }
  TMarkedText& operator+=(const TMarkedText& text);
  // Replaces everything but the data by what the function makes of it, piece by piece.
  TMarkedText Expand(const std::function<TMarkedText(const QString& piece)>& expand) const;
  // A text that has been made of this one. It counts as data if there is some in this one.
  TMarkedText Derive(const QString& text) const { return HasData() ? Data(text) : text; }

 private:
  struct TRange {
    qsizetype Begin, End;
  };

  QString FText;
  std::vector<TRange> FData;
};

}  // namespace Tarvo
