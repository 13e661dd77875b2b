#include "Forms/Pages/PageWidget.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QFrame>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QPushButton>
#include <QScreen>
#include <QScrollBar>
#include <QStyle>

#include "Forms/FieldHints.h"
#include "Forms/Pages/AccessKeys.h"

namespace Tarvo {

namespace {

using TKind = TPageControl::TKind;

constexpr int LongLabel = 34;   // in characters; a longer one stands above its field
constexpr int LongOption = 64;  // a longer one takes two lines

bool IsOneOf(const TPageControl& control, std::initializer_list<TKind> kinds) {
  return std::ranges::find(kinds, control.GetData().Kind) != kinds.end();
}
bool IsOption(const TPageControl& control) { return IsOneOf(control, {TKind::CheckBox, TKind::Radio}); }
bool IsField(const TPageControl& control) { return !IsOneOf(control, {TKind::Heading, TKind::Note}); }
bool IsPartOfOption(const TPageControl& control) {
  return IsField(control) && control.GetData().Label.isEmpty() && !control.GetData().Label.isNull();
}
// Boxes of several lines take the whole width, and their share of the height.
bool IsTall(const TPageControl& control) {
  return IsOneOf(control, {TKind::Lines, TKind::CheckList, TKind::ListBox, TKind::List, TKind::Grid});
}
bool IsNarrow(const TPageControl& control) {
  return IsOneOf(control, {TKind::Number, TKind::Date, TKind::Time, TKind::DropDown, TKind::Button});
}

// Check boxes and radio buttons do not break their text by themselves.
QString BreakLine(const QString& text) {
  if (text.size() <= LongOption) return text;
  const qsizetype blank = text.lastIndexOf(u' ', LongOption);
  return blank < 0 ? text : text.left(blank) + u'\n' + BreakLine(text.mid(blank + 1));
}

QLabel* NewLabel(bool isLong) {
  const auto label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setWordWrap(isLong);
  return label;
}

// Without the marks for keys.
QString PlainLabel(QString text) { return text.replace(u"&&"_s, u"\1"_s).remove(u'&').replace(u'\1', u'&'); }

}  // namespace

// Puts the controls into two columns: labels and fields.
class TPageWidget::TBuilder {
 public:
  TBuilder(TPropertyPage& page, QWidget& content) : FPage(page), FGrid(new QGridLayout(&content)) {
    FGrid->setColumnStretch(1, 1);
  }

  void Build() {
    for (const TPageControl& control : FPage.GetControls()) Add(control);
    if (!FHasTall) FGrid->setRowStretch(FGrid->rowCount(), 1);
  }
  std::vector<TDrawn> TakeDrawn() { return std::move(FDrawn); }
  std::vector<QWidget*> TakeBoxes() { return std::move(FBoxes); }

 private:
  void Add(const TPageControl& control) {
    if (!IsField(control)) return AddText(control);
    const TPageControl::TData& data = control.GetData();
    const TControlWidgets widgets = MakeControlWidgets(FPage, control);
    if (data.Kind == TKind::Radio)
      GetGroup(data.Name).addButton(static_cast<QAbstractButton*>(widgets.Field));
    FDrawn.push_back({&control, widgets, nullptr, {widgets.Whole}});
    if (IsPartOfOption(control) && FOption) {
      AddToOption(control, widgets);
    } else {
      FOption = nullptr;
      FIndent = GetIndent(control);
      if (IsOption(control))
        AddOption(control, widgets);
      else if (data.Kind == TKind::Button || data.Label.isEmpty())
        AddWide(widgets.Whole, FIndent, IsTall(control));
      else
        AddLabelled(control, widgets);
    }
    AddHint(control);
  }

  void AddText(const TPageControl& control) {
    FOption = nullptr;
    const auto text = NewLabel(true);
    FDrawn.push_back({&control, {}, text, {text}});
    if (control.GetData().Kind == TKind::Note) return AddWide(text, GetIndent(control));
    QFont font = text->font();
    font.setBold(true);
    text->setFont(font);
    if (FGrid->count() > 0) FGrid->setRowMinimumHeight(FGrid->rowCount(), text->fontMetrics().height() / 2);
    AddWide(text, 0);
  }

  void AddLabelled(const TPageControl& control, const TControlWidgets& widgets) {
    const QString& text = control.GetData().Label;
    const bool isAbove = IsTall(control) || text.size() > LongLabel;
    const auto label = NewLabel(isAbove);
    label->setBuddy(widgets.Field);
    FDrawn.back().Label = label;
    FDrawn.back().Parts.push_back(label);
    if (isAbove) {
      AddWide(label, FIndent);
      return AddWide(widgets.Whole, FIndent, IsTall(control));
    }
    const int row = FGrid->rowCount();
    FGrid->addWidget(Indented(label, FIndent), row, 0);
    FGrid->addWidget(widgets.Whole, row, 1, IsNarrow(control) ? Qt::AlignLeft : Qt::Alignment());
    FIsInSecondColumn = true;
  }

  void AddOption(const TPageControl& control, const TControlWidgets& widgets) {
    FOption = &control;
    FOptionRow = FGrid->rowCount();
    FOptionFields = nullptr;
    AddWide(widgets.Whole, FIndent);
  }

  // Beside the option where there is room, else below it.
  void AddToOption(const TPageControl& control, const TControlWidgets& widgets) {
    if (!FOptionFields) {
      const auto fields = new QWidget;
      FBoxes.push_back(fields);
      FOptionFields = new QHBoxLayout(fields);
      FOptionFields->setContentsMargins({});
      if (FOption->GetData().Label.size() > LongLabel) {
        AddWide(fields, FIndent + 1);
      } else {
        // The option gives up the second column.
        QWidget* const option = FGrid->itemAtPosition(FOptionRow, 0)->widget();
        FGrid->removeWidget(option);
        FGrid->addWidget(option, FOptionRow, 0);
        FGrid->addWidget(fields, FOptionRow, 1);
        FIsInSecondColumn = true;
      }
    }
    widgets.Field->setAccessibleName(PlainLabel(FOption->GetData().Label));
    FOptionFields->addWidget(widgets.Whole, IsNarrow(control) ? 0 : 1);
    if (IsNarrow(control)) FOptionFields->addStretch();
  }

  void AddHint(const TPageControl& control) {
    const QString& text = control.GetData().Hint;
    if (text.isEmpty()) return;
    const auto hint = NewLabel(true);
    hint->setText(text);
    FDrawn.back().Parts.push_back(hint);
    FDrawn.back().Widgets.Field->setAccessibleDescription(text);
    if (FIsInSecondColumn)
      FGrid->addWidget(hint, FGrid->rowCount(), 1);
    else
      AddWide(hint, FIndent);
  }

  void AddWide(QWidget* widget, int indent, bool isTall = false) {
    FIsInSecondColumn = false;
    const int row = FGrid->rowCount();
    const bool isButton = qobject_cast<QPushButton*>(widget);
    FGrid->addWidget(Indented(widget, indent), row, 0, 1, 2, isButton ? Qt::AlignLeft : Qt::Alignment());
    if (!isTall) return;
    FGrid->setRowStretch(row, 1);
    FHasTall = true;
  }

  // What an option enables stands indented below it.
  int GetIndent(const TPageControl& control) const {
    const TPageControl::TData& data = control.GetData();
    if (data.Governor.isEmpty()) return 0;
    for (auto drawn = FDrawn.rbegin(); drawn != FDrawn.rend(); ++drawn) {
      const TPageControl::TData& other = drawn->Control->GetData();
      if (drawn->Control == &control || !SameLetters(other.Name, data.Governor)) continue;
      if (other.Kind == TKind::CheckBox) return GetIndent(*drawn->Control) + 1;
      const auto& values = data.GovernorValues;
      const bool isMeant =
          other.Kind == TKind::Radio && std::ranges::find(values, other.RadioValue) != values.end();
      return isMeant ? GetIndent(*drawn->Control) + 1 : 0;
    }
    return 0;
  }

  QWidget* Indented(QWidget* widget, int depth) {
    if (depth == 0) return widget;
    const QStyle& style = *widget->style();
    const int width =
        style.pixelMetric(QStyle::PM_IndicatorWidth) + style.pixelMetric(QStyle::PM_CheckBoxLabelSpacing);
    const auto box = new QWidget;
    const auto layout = new QHBoxLayout(box);
    layout->setContentsMargins(depth * width, 0, 0, 0);
    layout->addWidget(widget);
    FBoxes.push_back(box);
    return box;
  }

  // The radio buttons of one value.
  QButtonGroup& GetGroup(const QString& name) {
    QButtonGroup*& group = FGroups[name];
    if (!group) group = new QButtonGroup(FGrid);
    return *group;
  }

  TPropertyPage& FPage;
  QGridLayout* const FGrid;
  TNameMap<QButtonGroup*> FGroups;
  std::vector<TDrawn> FDrawn;
  std::vector<QWidget*> FBoxes;
  const TPageControl* FOption = nullptr;  // to which fields without a label belong
  QHBoxLayout* FOptionFields = nullptr;
  int FIndent = 0, FOptionRow = 0;
  bool FHasTall = false, FIsInSecondColumn = false;  // the last field
};

TPageWidget::TPageWidget(TPropertyPage& page, QWidget* parent) : QScrollArea(parent), FPage(page) {
  const auto content = new QWidget;
  TBuilder builder(FPage, *content);
  builder.Build();
  FDrawn = builder.TakeDrawn();
  FBoxes = builder.TakeBoxes();
  setWidget(content);
  setWidgetResizable(true);
  setFrameShape(NoFrame);
  viewport()->setAutoFillBackground(false);
  content->setAutoFillBackground(false);
  const auto hints = new TFieldHints(this, FPage.GetExpander());
  hints->SetOnShowHint([this](QString& hint) { FPage.OnShowHint(hint); });
  for (const TDrawn& drawn : FDrawn)
    if (drawn.Widgets.Field) hints->Watch(*drawn.Widgets.Field);
  FPage.SetView(this);
  Redraw();
}

TPageWidget::~TPageWidget() { FPage.SetView(nullptr); }

QSize TPageWidget::sizeHint() const {
  const QSize content = widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
  return content.boundedTo(screen()->availableSize() * 3 / 4);
}

QWidget* TPageWidget::GetField(const TPageControl& control) const {
  for (const TDrawn& drawn : FDrawn)
    if (drawn.Control == &control) return drawn.Widgets.Field;
  return nullptr;
}

void TPageWidget::Focus(const TPageControl& control) {
  QWidget* const field = GetField(control);
  field->setFocus();
  ensureWidgetVisible(field);
}

// A cell keeps its text until it loses the focus, which a key such as Alt+O for "OK" does not take away.
void TPageWidget::FinishEditing() {
  QWidget* const focused = window()->focusWidget();
  for (const TDrawn& drawn : FDrawn) {
    if (!focused || !drawn.Widgets.Field || !drawn.Widgets.Field->isAncestorOf(focused)) continue;
    focused->clearFocus();
    return drawn.Widgets.Field->setFocus();
  }
}

void TPageWidget::Redraw() {
  TAccessKeys keys;
  for (const TDrawn& drawn : FDrawn) {
    keys.Reserve(drawn.Control->GetData().Label);
    if (!IsOneOf(*drawn.Control, {TKind::List, TKind::Grid})) continue;
    for (const QString& button : {u"&Edit"_s, u"&Delete"_s}) keys.Reserve(button);
  }
  for (const TDrawn& drawn : FDrawn) {
    const TPageControl& control = *drawn.Control;
    const bool isEnabled = control.IsEnabled() && !FPage.IsReadOnly(control), isVisible = control.IsVisible();
    for (QWidget* const part : drawn.Parts) {
      part->setEnabled(isEnabled);
      part->setVisible(isVisible);
    }
    const QString& label = control.GetData().Label;
    if (!IsField(control)) {
      drawn.Label->setText(PlainLabel(label));
      continue;
    }
    if (drawn.Label) {
      drawn.Label->setText(keys.Assign(label));
      drawn.Widgets.Field->setAccessibleName(PlainLabel(label));
    } else if (const auto button = qobject_cast<QAbstractButton*>(drawn.Widgets.Field)) {
      button->setText(BreakLine(keys.Assign(label)));
    }
    drawn.Widgets.Redraw();
  }
  // A box around nothing would still take a row.
  for (QWidget* const box : FBoxes) {
    const auto children = box->findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    box->setHidden(std::ranges::all_of(children, &QWidget::isHidden));
  }
  if (FOnRedraw) FOnRedraw();
}

}  // namespace Tarvo
