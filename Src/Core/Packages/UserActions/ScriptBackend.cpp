#include "Packages/UserActions/ScriptBackend.h"

#include "Packages/Service.h"
#include "ProjectObjects/StringsObject.h"
#include "Scripting/Interfaces.h"

namespace Tarvo {

namespace {

// One script, for one run.
class TScriptRun {
 public:
  explicit TScriptRun(TKQUserScriptDef script) : FScript(std::move(script)) { FScript.Result = true; }

  TScriptRun& Set(QStringView name, const TVariant& value) {
    if (TScriptParam* const param = FScript.Params.FindByName(name)) param->Value = value;
    return *this;
  }
  TPackageScript& GetScript() { return FScript; }
  const TVariant& GetResult() const { return FScript.Result; }

 private:
  TKQUserScriptDef FScript;
};

class TScriptBackend : public ICustomActionBackend,
                       public ICustomAction,
                       public ICustomActionDesignTime,
                       public ICustomActionRenameVariables {
 public:
  TScriptBackend(TKQAction& action, std::shared_ptr<const TKQUserActionDef> definition)
      : FAction(action), FDefinition(std::move(definition)) {}

  bool Execute(TCustomActionExecuteContext& context) override {
    TScriptRun script = GetScript(u"OnExecute"_s);
    return Run(script, context) && script.GetResult().ToBoolean();
  }
  bool GetCanTerminate() override { return true; }
  void Terminate(TCustomActionExecuteContext&) override { ScriptEngineProvider().InterruptScripts(FAction); }

  bool Validate(TCustomActionValidateContext& context) override {
    try {
      TScriptRun script = GetScript(u"OnValidate"_s);
      return Run(script, context) && script.GetResult().ToBoolean();
    } catch (const std::exception&) {
      context.AddError(u"Script"_s, u"Script Execution Failed : "_s + CurrentExceptionMessage());
      return false;
    }
  }

  void OnLoaded(TCustomActionDesignTimeContext& context) override { RunOptional(u"OnLoaded"_s, context); }
  void OnPropertiesChanged(TCustomActionDesignTimeContext& context) override {
    RunOptional(u"OnPropertiesChanged"_s, context);
  }
  void OnRenameVariables(TCustomActionDesignTimeContext& context,
                         const std::shared_ptr<TStringsObject>& renames) override {
    if (!HasScript(u"OnRenameVariables")) return;
    TScriptRun script = GetScript(u"OnRenameVariables"_s);
    script.Set(u"Properties", std::shared_ptr<IDispatch>(context.GetPropertyStore()));
    Run(script.Set(u"List", std::shared_ptr<IDispatch>(renames)), context);
  }

 private:
  bool HasScript(QStringView name) const {
    const TKQUserScriptDef* const script = FDefinition->Scripts.Find(name);
    return script && !Trim(script->Code).isEmpty();
  }

  TScriptRun GetScript(const QString& name) const {
    const TKQUserScriptDef* const script = FDefinition->Scripts.Find(name);
    if (!script) throw EException(name + u" Script not found!"_s);
    return TScriptRun(*script);
  }

  void RunOptional(const QString& name, TCustomActionDesignTimeContext& context) {
    if (!HasScript(name)) return;
    TScriptRun script = GetScript(name);
    try {
      Run(script, context);
    } catch (const std::exception&) {
      throw EException(name + u" script execution failed : "_s + CurrentExceptionMessage());
    }
  }

  // False when it has not run to its end, which the log explains. Outside a run of the action, errors are
  // raised.
  bool Run(TScriptRun& run, TKQActionInfo& context) {
    TPackageScript& script = run.GetScript();
    if (Trim(script.Code).isEmpty()) throw EFailAction(Format(u"Action %s Script is empty!", script.Name));
    run.Set(u"Context", std::shared_ptr<IDispatch>(Self(context)));
    std::shared_ptr<IKQActionScriptEngine> engine;
    try {
      engine = ScriptEngineProvider().GetScriptEngine(FDefinition->ScriptLanguage, &FAction);
    } catch (const std::exception&) {
      if (!FAction.GetActionContext()) throw;
      FAction.LogError(u"Error loading Script Engine : "_s + CurrentExceptionMessage());
      return false;
    }
    engine->SetDisableDebugger(true);
    engine->SetDisableVariables(true);
    const auto package = CustomActionServices().GetActionPackageDef(FDefinition->ActionID);
    return engine->ExecuteScript(script, FDefinition->GetStandaloneScriptText(),
                                 package ? package->GetCommonScript(FDefinition->ScriptLanguage) : QString());
  }

  TKQAction& FAction;
  const std::shared_ptr<const TKQUserActionDef> FDefinition;
};

}  // namespace

std::shared_ptr<ICustomActionBackend> CreateScriptBackend(
    TKQAction& action, const std::shared_ptr<const TKQUserActionDef>& definition) {
  return std::make_shared<TScriptBackend>(action, definition);
}

}  // namespace Tarvo
