// A grid of names and values with its buttons.
#include <QAction>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTableWidget>

#include "Forms/Handlers.h"
#include "Forms/Pages/ControlWidgets.h"
#include "Pages/Dialogs.h"

namespace Tarvo {

namespace {

enum TGridColumn { Name, Value };
constexpr int HasEquals = Qt::UserRole;  // of a name: its line has "=", also without a value

// Edits cells, some of which have a button of their own.
class TCellDelegate : public QStyledItemDelegate {
 public:
  using TBrowse = std::function<void(const QModelIndex& cell, const QString& text)>;
  TCellDelegate(QObject* parent, TBrowse browse) : QStyledItemDelegate(parent), FBrowse(std::move(browse)) {}

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&,
                        const QModelIndex& cell) const override {
    const auto editor = new QLineEdit(parent);
    editor->setFrame(false);
    if (!FBrowse) return editor;
    const auto browse = editor->addAction(
        QIcon::fromTheme(u"document-open"_s, editor->style()->standardIcon(QStyle::SP_DialogOpenButton)),
        QLineEdit::TrailingPosition);
    browse->setShortcut(Qt::ALT | Qt::Key_Down);
    browse->setShortcutContext(Qt::WidgetShortcut);
    browse->setToolTip(u"Browse (Alt+Down)"_s);
    Connect(browse, &QAction::triggered,
            [this, editor, cell = QPersistentModelIndex(cell)] { FBrowse(cell, editor->text()); });
    return editor;
  }

 private:
  const TBrowse FBrowse;
};

class TNameValueGrid : public QWidget {
 public:
  TNameValueGrid(TPropertyPage& page, const TPageControl& control) : FPage(page), FControl(control) {
    const TPageControl::TData& data = control.GetData();
    FTable->setHorizontalHeaderLabels({data.NameTitle, data.ValueTitle});
    FTable->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    FTable->verticalHeader()->hide();
    FTable->verticalHeader()->setDefaultSectionSize(fontMetrics().lineSpacing() + 8);
    FTable->setTabKeyNavigation(false);  // Tab leads on to the next control
    FTable->setSelectionMode(QAbstractItemView::SingleSelection);
    SetEditor(TGridColumn::Name, data.Buttons.empty() ? nullptr : data.Buttons.front().Editor);
    SetEditor(TGridColumn::Value, data.ValueEditor);

    const auto layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(FTable);
    const auto buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    buttons->addWidget(FAdd);
    buttons->addWidget(FDelete);
    buttons->addStretch();

    Connect(FTable, &QTableWidget::cellChanged, [this](int row, int column) { CellChanged(row, column); });
    Connect(FTable, &QTableWidget::currentCellChanged, [this] { UpdateButtons(); });
    Connect(FAdd, &QPushButton::clicked, [this] { Add(); });
    Connect(FDelete, &QPushButton::clicked, [this] { Delete(); });
  }

  QTableWidget* GetTable() const { return FTable; }

  void Redraw() {
    const TStringList lines = TStringList::FromText(FPage.GetValue(FControl).ToText());
    if (FTable->rowCount() == 0 || GetLines() != lines) {
      const QSignalBlocker blocker(FTable);
      FTable->setRowCount(0);
      for (const QString& line : lines) {
        const qsizetype equals = line.indexOf(u'=');
        AppendRow(equals < 0 ? line : line.left(equals), equals < 0 ? QString() : line.mid(equals + 1),
                  equals >= 0);
      }
      if (lines.empty()) AppendRow({}, {}, true);  // to begin with
    }
    UpdateButtons();
  }

 private:
  void SetEditor(int column, const TTextEditor& editor) {
    const auto browse = [this, &editor](const QModelIndex& cell, const QString& text) {
      const int row = cell.row(), column = cell.column();
      if (const auto edited = editor(FPage, text)) FTable->item(row, column)->setText(*edited);
    };
    FTable->setItemDelegateForColumn(
        column, new TCellDelegate(FTable, editor ? TCellDelegate::TBrowse(browse) : nullptr));
  }

  QString GetCell(int row, int column) const { return FTable->item(row, column)->text(); }

  // Rows without a name count for nothing.
  TStringList GetLines() const {
    TStringList lines;
    for (int row = 0; row < FTable->rowCount(); ++row) {
      const QString name = GetCell(row, TGridColumn::Name), value = GetCell(row, TGridColumn::Value);
      const bool hasEquals =
          !value.isEmpty() || FTable->item(row, TGridColumn::Name)->data(HasEquals).toBool();
      if (!name.trimmed().isEmpty()) lines.push_back(hasEquals ? name + u'=' + value : name);
    }
    return lines;
  }

  void AppendRow(const QString& name, const QString& value, bool hasEquals) {
    const int row = FTable->rowCount();
    FTable->insertRow(row);
    const auto item = new QTableWidgetItem(name);
    item->setData(HasEquals, hasEquals);
    FTable->setItem(row, TGridColumn::Name, item);
    FTable->setItem(row, TGridColumn::Value, new QTableWidgetItem(value));
  }

  void CellChanged(int row, int column) {
    if (column == TGridColumn::Name && FControl.GetData().HasUniqueNames && IsTaken(row)) {
      const QString name = GetCell(row, column);
      FTable->item(row, column)->setText({});
      throw EException(u'"' + name + u"\" is in the list already."_s);
    }
    FPage.Change(FControl, GetLines().GetText());
  }

  bool IsTaken(int row) const {
    for (int other = 0; other < FTable->rowCount(); ++other)
      if (other != row && !GetCell(row, TGridColumn::Name).isEmpty() &&
          SameLetters(GetCell(other, TGridColumn::Name), GetCell(row, TGridColumn::Name)))
        return true;
    return false;
  }

  void UpdateButtons() {
    const int last = FTable->rowCount() - 1, row = FTable->currentRow();
    FAdd->setEnabled(last < 0 || !GetCell(last, TGridColumn::Name).isEmpty());
    FDelete->setEnabled(row > 0 || (row == 0 && !GetCell(0, TGridColumn::Name).isEmpty()));
  }

  void Add() {
    {
      const QSignalBlocker blocker(FTable);
      AppendRow({}, {}, true);
    }
    const int row = FTable->rowCount() - 1;
    FTable->setCurrentCell(row, TGridColumn::Name);
    FTable->setFocus();
    FTable->editItem(FTable->item(row, TGridColumn::Name));
  }

  // The last row that is left is emptied.
  void Delete() {
    const int row = FTable->currentRow();
    {
      const QSignalBlocker blocker(FTable);
      FTable->removeRow(row);
      if (FTable->rowCount() == 0) AppendRow({}, {}, true);
    }
    const int next = std::min(row, FTable->rowCount() - 1);
    FTable->setCurrentCell(
        next, next == 0 && !GetCell(0, TGridColumn::Name).isEmpty() ? TGridColumn::Value : TGridColumn::Name);
    FTable->setFocus();
    FPage.Change(FControl, GetLines().GetText());
  }

  TPropertyPage& FPage;
  const TPageControl& FControl;
  QTableWidget* const FTable = new TLineBox<QTableWidget>(6, 0, 2);
  QPushButton* const FAdd = new QPushButton(u"&Add"_s);
  QPushButton* const FDelete = new QPushButton(u"&Delete"_s);
};

}  // namespace

TControlWidgets MakeGridWidgets(TPropertyPage& page, const TPageControl& control) {
  const auto grid = new TNameValueGrid(page, control);
  return {grid, grid->GetTable(), [grid] { grid->Redraw(); }};
}

}  // namespace Tarvo
