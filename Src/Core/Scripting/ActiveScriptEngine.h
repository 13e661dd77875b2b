#pragma once

#include "Scripting/Provider.h"
#include "Scripting/ScriptEngine.h"

namespace Tarvo {

class TTarvoActiveScriptingEngine;
class TUserVarWrapper;
struct TScriptText;

// Runs the scripts of actions and action packages in VBScript and JavaScript. Each stands inside a procedure
// of its name, whose header is the first line, and knows the variables and objects of the action.
class TKQActiveScriptEngine : public TKQScriptEngine {
 public:
  TKQActiveScriptEngine(const TKQScriptEngineClass& language, TKQAction* action, std::stop_token stop);

  void AddItem(const QString& name, const std::shared_ptr<IDispatch>& object, bool isGlobal) override;
  bool EvaluateScript(const QString& name, const QString& expression) override;
  bool ExecuteScript(TScriptCall& call, const QString& globalScript) override;
  bool ExecuteScript(TPackageScript& script, const QString& actionCommonScript,
                     const QString& packageCommonScript) override;
  std::optional<TScriptSyntaxError> CheckScriptSyntax(const QString& text) override;

 private:
  struct TItem {
    QString Name;
    std::shared_ptr<IDispatch> Object;
    bool IsGlobal;
  };

  bool IsJavaScript() const;
  QString ExpandIncludes(const QString& text) const;
  void Prepare(TTarvoActiveScriptingEngine& script, TScriptParams* params) const;
  TVariant Run(TTarvoActiveScriptingEngine& script, const QString& name, std::vector<TScriptText> texts,
               TScriptParams& params) const;

  const TKQScriptEngineClass& FLanguage;
  std::vector<TItem> FItems;
};

class TKQActiveVBScriptEngine : public TKQScriptEngineClass {
 public:
  QString EngineLanguage() const override { return u"VBScript"_s; }
  std::shared_ptr<IKQActionScriptEngine> Create(TKQAction* action, std::stop_token stop) const override;

  QString GetCommentToken() const override { return u"'"_s; }
  QString GetScriptHeader(const QString& name, const TScriptParams& params,
                          bool disguiseVarParams) const override;
  QString GetScriptFooter() const override { return u"End Sub"_s; }
  QString GetActionDefScriptProcHeader(const QString& name, const QString& methodPrefix,
                                       const TStringList& params) const override;
  QString GetActionDefScriptFunctionHeader(const QString& name, const QString& methodPrefix,
                                           const TStringList& params) const override;
  QString GetScriptFunctionFooter() const override { return u"End Function"_s; }
};

class TKQActiveJavaScriptEngine : public TKQScriptEngineClass {
 public:
  QString EngineLanguage() const override { return u"JavaScript"_s; }
  std::shared_ptr<IKQActionScriptEngine> Create(TKQAction* action, std::stop_token stop) const override;

  QString GetCommentToken() const override { return u"//"_s; }
  QString GetScriptHeader(const QString& name, const TScriptParams& params,
                          bool disguiseVarParams) const override;
  QString GetScriptFooter() const override { return u"};"_s; }
  QString GetActionDefScriptProcHeader(const QString& name, const QString& methodPrefix,
                                       const TStringList& params) const override;
  QString GetActionDefScriptFunctionHeader(const QString& name, const QString& methodPrefix,
                                           const TStringList& params) const override;
  QString GetScriptFunctionFooter() const override { return u"}"_s; }
};

}  // namespace Tarvo
