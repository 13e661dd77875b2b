// How the object inspector edits properties of built-in actions.
#pragma once

#include "Pages/PropertyEditors.h"

namespace Tarvo {

// The project that Include Project runs.
class TKQFileNameEdit : public TFileNameEdit {
 protected:
  QString GetDefaultExtension() const override { return u".orp5"_s; }
  QString GetTitle() const override { return u"Select Project File"_s; }
  QString GetFilter() const override {
    return u"Orvane Projects (*.orp5, *.orx5, *.orz5)|*.orp5;*.orx5;*.orz5|"
           "Uncompressed DSL Orvane Projects (*.orp5)|*.orp5|"
           "Uncompressed XML Orvane Projects (*.orx5)|*.orx5|"
           "Compressed Orvane Projects (*.orz5)|*.orz5"_s;
  }
};

// The file that Export Log to File writes.
class TKQLogFileEdit : public TSaveAsEdit {
 protected:
  QString GetDefaultExtension() const override { return u".html"_s; }
  QString GetTitle() const override { return u"Select Output File"_s; }
  QString GetFilter() const override {
    return u"HTMLFile (*.html;*.htm)|*.html;*.htm|XML Files (*.xml)|*.xml|Text Files(*.txt)|*.txt"_s;
  }
};

// The action list that Run Action List calls. A host registers an editor with a list to pick from in its
// place.
class TActionListPropertyEditor : public TPropertyEditor {
 public:
  QString GetValue() const override { return {}; }
  void SetValue(const QString&) override {}
};

}  // namespace Tarvo
