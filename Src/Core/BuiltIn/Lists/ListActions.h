// Stacks and queues. TKQListDefineAction defines one; the others find it by its name.
#pragma once

#include "BuiltIn/ObjectActions.h"
#include "ProjectObjects/ListObject.h"

namespace Tarvo {

class TKQListDefineAction : public TDefineObjectAction {
 public:
  static void Describe(TClass<TKQListDefineAction, TKQAction>& c);
  TKQListDefineAction() : TDefineObjectAction({u"ListObject", u"List", u"List", u"list"}) {}
  QString GetFormattedDescription() const override;

 protected:
  bool Define() override;  // empties the list

 private:
  std::shared_ptr<TKQListObject> GetList() const {
    return std::static_pointer_cast<TKQListObject>(GetObject());
  }
  void SetList(const std::shared_ptr<TKQListObject>& list) { SetObject(list); }
  bool GetIsStack() const { return GetList() && GetList()->GetListType() == TKQListType::ltStack; }
  bool GetIsQueue() const { return GetList() && GetList()->GetListType() == TKQListType::ltQueue; }
  void SetIsStack(bool isStack);
  void SetIsQueue(bool isQueue) { SetIsStack(!isQueue); }
};

class TListBaseAction : public TObjectAction<TKQListObject> {
 public:
  static void Describe(TClass<TListBaseAction, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  virtual bool DoListOperation(TKQListObject& list) = 0;
  virtual QString GetActionVerb() const = 0;

  bool Execute() override;
  QString GetListTypeText() const;  // "Queue", "Stack", or "List" for one that does not exist
  // Expands the item, if that is wanted, and answers its text for people. A password in it is a secret of the
  // run from now on, wherever the item goes.
  QString ReadItem(const QString& propertyName, bool expands, TMarkedText& item);
  void Store(const QString& variable, const TVariant& value) {
    if (!variable.isEmpty() && CanStoreIn(variable)) SetVariable(variable, value);
  }
};

class TKQListLogItemsAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListLogItemsAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Log items on"_s; }
};

class TKQListPushAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListPushAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Push items on"_s; }

 private:
  QString FItem;
  bool FExpandVars = true, FAddMultipleItems = false;
};

// What takes or looks at the next item.
class TListReadAction : public TListBaseAction {
 public:
  static void Describe(TClass<TListReadAction, TListBaseAction>& c);

 protected:
  void StoreItem(const QString& propertyName, const QString& message, TMarkedText item);

  QString FSaveToVariable;
  bool FExpandVars = false;
};

// In an asynchronous group it can wait until another action has pushed something.
class TKQListPopAction : public TListReadAction {
 public:
  static void Describe(TClass<TKQListPopAction, TListReadAction>& c);

 protected:
  bool Execute() override;
  void AfterExecute(bool result) override;
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Pop item from"_s; }

 private:
  struct TTaken {
    std::shared_ptr<TKQListObject> List;
    TMarkedText Item;
  };

  void CheckTarget() const;
  bool WaitForItem();
  void StoreTaken();

  std::optional<TTaken> FTaken;  // by this attempt; it goes back when that fails
  quint32 FWaitTime = 0;         // in seconds
};

class TKQListPeekAction : public TListReadAction {
 public:
  static void Describe(TClass<TKQListPeekAction, TListReadAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Peek item from"_s; }
};

class TKQListGetCountAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListGetCountAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Count items on"_s; }

 private:
  QString FSaveToVariable;
};

class TKQListInsertAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListInsertAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Insert item into"_s; }

 private:
  QString FItem, FIndex;
  bool FExpandVars = false;
};

enum class TListEmptyFailCondition { lfFailIfEmpty, lfFailIfNotEmpty, lfDontFail };

class TKQListIsEmptyAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListIsEmptyAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Check emptiness of"_s; }

 private:
  QString FSaveToVariable;
  TListEmptyFailCondition FFailIfCondition = TListEmptyFailCondition::lfFailIfEmpty;
};

class TKQListClearAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListClearAction, TListBaseAction>& c);

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Clear"_s; }
};

enum class TListContainsFailCondition { lcFailIfContains, lcFailIfNotContains, lcDontFail };

class TKQListContainsAction : public TListBaseAction {
 public:
  static void Describe(TClass<TKQListContainsAction, TListBaseAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool DoListOperation(TKQListObject& list) override;
  QString GetActionVerb() const override { return u"Contains"_s; }

 private:
  QString FSaveToVariable, FContainsValue;
  TListContainsFailCondition FFailIfCondition = TListContainsFailCondition::lcFailIfContains;
};

}  // namespace Tarvo
