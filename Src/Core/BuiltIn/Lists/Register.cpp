#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/Lists/IteratorAction.h"
#include "BuiltIn/Lists/ListActions.h"

namespace Tarvo {

void RegisterListActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"Stacks & Queues"_s;

  service.RegisterAction<TKQListDefineAction>(category, u"QDEFINE"_s);
  service.RegisterAction<TKQListLogItemsAction>(category, u"QLOG"_s);
  service.RegisterAction<TKQListPushAction>(category, u"QPUSH"_s);
  service.RegisterAction<TKQListPopAction>(category, u"QPOP"_s);
  service.RegisterAction<TKQListPeekAction>(category, u"QPEEK"_s);
  service.RegisterAction<TKQListGetCountAction>(category, u"QCOUNT"_s);
  service.RegisterAction<TKQListInsertAction>(category, u"QINSERT"_s);
  service.RegisterAction<TKQListIsEmptyAction>(category, u"QISEMPTY"_s);
  service.RegisterAction<TKQListClearAction>(category, u"QCLEAR"_s);
  service.RegisterAction<TKQListContainsAction>(category, u"QPEEK"_s);
  service.RegisterAction<TStackQueueIteratorAction>(category, u"QITERATOR"_s);
}

}  // namespace Tarvo
