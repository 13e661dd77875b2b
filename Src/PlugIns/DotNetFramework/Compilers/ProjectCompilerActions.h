// Actions that build a project of an older IDE without the IDE.
#pragma once

#include "PlugIns/DotNetFramework/Compilers/CSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/JSharpCompilerAction.h"
#include "PlugIns/DotNetFramework/Compilers/VBDotNetCompilerAction.h"

namespace Tarvo {

// What they add to the compiler of their language: a run takes its options from the project.
template <class TCompilerAction>
class TProjectCompilerAction : public TCompilerAction {
 public:
  QString GetFormattedDescription() const override { return this->DescribeWith(this->ProjectFile); }
  QString GetProjectFolder() const override;
  bool IsCompactFramework() const override;

 protected:
  bool Validate(TKQActionValidationError& errors) override;
  bool GetCommandLine(TCommandLine& line) override;

  template <class T>
  static void DescribeProject(TClass<T, TCompilerAction>& c);

 private:
  QString GetProjectFile() const;  // with its whole path
};

class TKQCSProjCompilerAction : public TProjectCompilerAction<TKQCustomCSharpCompilerAction> {
 public:
  static void Describe(TClass<TKQCSProjCompilerAction, TKQCustomCSharpCompilerAction>& c);
  QString GetProjectFilter() const override;
  QString GetCompilerTypeInProjectFile(const QString& projectFile) const override;
  void LoadSettingsFromProjFile(const TXMLNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXMLNode& config) override;
  QString DetectNameSpace(const QString& sourceFile) const override;
};

class TKQVBProjCompilerAction : public TProjectCompilerAction<TKQCustomVBDotNetCompilerAction> {
 public:
  static void Describe(TClass<TKQVBProjCompilerAction, TKQCustomVBDotNetCompilerAction>& c);
  QString GetProjectFilter() const override;
  QString GetCompilerTypeInProjectFile(const QString& projectFile) const override;
  void LoadSettingsFromProjFile(const TXMLNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXMLNode& config) override;
  QString DetectNameSpace(const QString& sourceFile) const override;

 protected:
  bool GetCommandLine(TCommandLine& line) override;
};

class TKQJSProjCompilerAction : public TProjectCompilerAction<TKQCustomJSharpCompilerAction> {
 public:
  static void Describe(TClass<TKQJSProjCompilerAction, TKQCustomJSharpCompilerAction>& c);
  QString GetProjectFilter() const override;
  QString GetCompilerTypeInProjectFile(const QString&) const override { return u"VISUALJSHARP"_s; }
  void LoadSettingsFromProjFile(const TXMLNode& settings) override;
  void LoadConfigCompilerOptionsFromProjFile(const TXMLNode& config) override;
  QString DetectNameSpace(const QString& sourceFile) const override;

 protected:
  void GenerateResponseFile(TStringList& lines) const override;

 private:
  QString FAdditionalOptions, FProjectRootNamespace;  // of the run
};

// For projects of C# Builder.
class TKQBorlandCSBuilderProjCompilerAction : public TProjectCompilerAction<TKQCustomCSharpCompilerAction> {
 public:
  static void Describe(TClass<TKQBorlandCSBuilderProjCompilerAction, TKQCustomCSharpCompilerAction>& c);
  QString GetProjectFilter() const override;
  void LoadConfigCompilerOptionsFromProjFile(const TXMLNode& config) override;
  QString DetectNameSpace(const QString& sourceFile) const override;
};

void RegisterProjectCompilers();

}  // namespace Tarvo
