#pragma once

#include <QSet>
#include <QString>

namespace Tarvo {

// Gives the labels of a window their keys, so that Alt and a letter lead to each control. A label that names
// its key ("&Add") keeps it.
class TAccessKeys {
 public:
  // Labels with keys of their own are reserved before the others choose.
  void Reserve(const QString& label);
  QString Assign(const QString& label);

 private:
  QSet<QChar> FTaken = {u'O', u'C', u'A', u'H'};  // OK, Cancel, Apply and Help of the dialog
};

}  // namespace Tarvo
