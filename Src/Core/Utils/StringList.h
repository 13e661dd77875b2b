// A list of texts, most often the lines of one text.
#pragma once

#include <vector>

#include <QString>

namespace Tarvo {

// Lines end with CR LF, LF or CR when a text is set, and with CR LF when it is read. Names and items are
// found without regard to letter case.
class TStringList : public std::vector<QString> {
 public:
  using std::vector<QString>::vector;
  static TStringList FromText(QStringView text);

  QString GetText() const;  // every line ended by CR LF
  void SetText(QStringView text);
  QString Join(QStringView separator) const;

  qsizetype IndexOf(QStringView item) const;  // -1 when there is none

  // Lines of the form name=value. Setting an empty value removes the line.
  qsizetype IndexOfName(QStringView name) const;
  QString GetValue(QStringView name) const;
  void SetValue(const QString& name, const QString& value);
};

}  // namespace Tarvo
