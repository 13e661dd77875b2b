#include "BuiltIn/Register.h"

#include "Actions/Service.h"
#include "BuiltIn/FileSets/FileSetActions.h"
#include "BuiltIn/FileSets/TriggerFilesIterator.h"

namespace Tarvo {

void RegisterFileSetActions() {
  TCoreActionService& service = ActionService();
  const QString category = u"File Sets"_s;

  service.RegisterAction<TKQFileSetDefineAction>(category, u"FILESET"_s);
  service.RegisterAction<TKQFileSetToVariableAction>(category, u"FILESETTOVAR"_s);
  service.RegisterAction<TKQFileSetLogFilesAction>(category, u"FILESETLOG"_s);
  service.RegisterAction<TKQFileSetRefreshAction>(category, u"FILESETREFRESH"_s);
  service.RegisterAction<TKQFileSetDeleteAction>(category, u"FILESETDELETE"_s);

  TSerializationRegistry::RegisterClass<TTrigerFilesIteratorAction>();
}

}  // namespace Tarvo
