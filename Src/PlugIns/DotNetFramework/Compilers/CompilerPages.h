// What the pages of several languages have.
#pragma once

#include "PlugIns/DotNetFramework/BasePages.h"

namespace Tarvo {

inline constexpr char Win32Files[] = "Resource Files (*.res)|*.res|All Files (*.*)|*.*";

TTextEditor EditFiles(const char* caption, const char* title, QChar separator = u',',
                      const char* files = "*.*");

class TCompilerMainFrame : public TDotNetToolBaseFrame {
 protected:
  TCompilerMainFrame(const char* filesHint, const char* folderHint, const char* patternHint);
};

// Each function adds some controls.
class TCompilerPage : public TPropertyPage {
 protected:
  using TPropertyPage::TPropertyPage;

  void DebugInformation();
  void WarningLevel();
  void Warnings();
  void Modules();
  void References();
  void Options(const char* mainClassHint = "");
  void CodePage();
  void Resources();

  void Update() override;

 private:
  TPageControl* FCodePageName = nullptr;
};

}  // namespace Tarvo
