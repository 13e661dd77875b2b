#pragma once

#include <QDialog>

#include "Pages/Dialogs.h"
#include "Utils/StringList.h"

class QLineEdit;
class QListWidget;
class QPushButton;

namespace Tarvo {

// Edits a text that is a list, such as a search path: an ordered list, and a field for one item.
class TKQPathEdit : public QDialog {
 public:
  TKQPathEdit(const IStringExpand* expander, const QString& path, const TPathList& list, QWidget* parent);

  QString GetPath() const;
  void accept() override;

 private:
  QPushButton* AddButton(const QString& caption, void (TKQPathEdit::*press)());
  void UpdateButtons();
  TStringList GetItems() const;
  bool IsListed() const;  // what is in the field
  void Add();
  void Replace();
  void Delete();
  void MoveUp() { Move(-1); }
  void MoveDown() { Move(1); }
  void Move(int distance);
  void Browse();

  const IStringExpand* const FExpander;
  const QString FOldPath;
  const TPathList FKind;
  QListWidget* const FList;
  QLineEdit* const FItem;
  QPushButton *FAdd, *FReplace, *FDelete, *FUp, *FDown;
};

}  // namespace Tarvo
