#include "ProjectObjects/FileSets/FileSetFilter.h"

#include "Utils/Objects/ClassTable.h"

namespace Tarvo {

void TKQFileSetFilter::Describe(TClass<TKQFileSetFilter, TSerializableObject>& c) {
  c.Property("FilterTypeName", &TKQFileSetFilter::GetTypeName);
}

void TKQFileSetFilterList::Describe(TClass<TKQFileSetFilterList, TSerializableObject>& c) {
  c.StoredAs("fileset.filterlist").Help("Conditions that each file has to meet.");
  c.Property("Count", &TKQFileSetFilterList::GetCount);
  c.Method("AddFilter", &TKQFileSetFilterList::AddFilter).Parameters({"filterType"});
  c.Method("Clear", &TKQFileSetFilterList::Clear);
  c.Method("Delete", &TKQFileSetFilterList::Delete).Parameters({"index"});
  c.Method("IndexOf", &TKQFileSetFilterList::IndexOf).Parameters({"value"});
  c.Method("GetFilter", &TKQFileSetFilterList::GetItem).Parameters({"index"});
}

std::shared_ptr<TKQFileSetFilter> TKQFileSetFilterList::AddFilter(const QString& type) {
  auto filter = FileSetFilterRegistry().Create(type);
  if (filter) Add(filter);
  return filter;
}

TFileSetFilterFrameClass TKQFileSetFilterRegistry::GetFilterFrame(const TClassInfo& filter) const {
  const auto frames = FFrames.Lock();
  const auto found = frames->find(&filter);
  return found == frames->end() ? nullptr : found->second;
}

TKQFileSetFilterRegistry& FileSetFilterRegistry() {
  static TKQFileSetFilterRegistry registry;
  return registry;
}

}  // namespace Tarvo
