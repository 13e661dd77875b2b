// Reads a text character by character.
#pragma once

#include <vector>

#include <QIODevice>
#include <QString>

#include "Serialization/TextPosition.h"

namespace Tarvo {

// Knows the place of the character that it reads next. Behind either end of the text stands NUL. CR LF, CR
// and LF each end a line.
class TTextReader {
 public:
  explicit TTextReader(const QString& text) : FContent(text) {}
  explicit TTextReader(QIODevice& stream);  // what follows in it, in the encoding that it is written in

  const QString& GetContent() const { return FContent; }
  QStringView SubString(qsizetype index, qsizetype count) const;  // of the content; empty outside

  const TTextPosition& GetPosition() const { return FPosition; }
  qsizetype GetOffset() const { return FPosition.Offset; }
  void SetOffset(qsizetype offset);
  bool IsAtStart() const { return FPosition.Offset <= 1; }
  bool IsAtEnd() const { return FPosition.Offset > FContent.size(); }

  QChar Read() {
    if (IsAtEnd()) return {};
    const QChar c = FContent[FPosition.Offset - 1];
    ++FPosition.Offset;
    ++FPosition.Character;
    if (c == u'\r' || c == u'\n') StartLine();
    return c;
  }
  bool ReadTo(QChar c);  // reads it too; false when the text, or a NUL in it, ends the search
  QChar ReadReverse();   // goes back by one, but gives the character that Read would have given

  QChar Peek() const { return At(FPosition.Offset); }
  QChar Peek(qsizetype count) const { return count < 1 ? QChar() : At(FPosition.Offset + count - 1); }
  QChar PeekReverse(qsizetype count = 1) const { return At(FPosition.Offset - count - 1); }  // 0: just read

  // Places to come back to. Drop forgets the last one, PopAll comes back to the first.
  void Push() { FStack.push_back(FPosition); }
  bool Pop();
  bool PopAll();
  void Drop();
  bool HasStackEntries() const { return !FStack.empty(); }

 private:
  QChar At(qsizetype offset) const {
    return offset < 1 || offset > FContent.size() ? QChar() : FContent[offset - 1];
  }
  void StartLine();

  QString FContent;
  TTextPosition FPosition{1, 1, 1};
  std::vector<TTextPosition> FStack;
};

}  // namespace Tarvo
