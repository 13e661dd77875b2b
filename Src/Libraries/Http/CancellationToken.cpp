#include "Http/CancellationToken.h"

#include "Utils/Exceptions.h"
#include "Utils/Objects/ClassInfo.h"
#include "Utils/Text.h"

namespace Tarvo::Http {

namespace {

const TClassInfo*& TokenClass() {
  static const TClassInfo* tokenClass = &ClassOf<TCancellationToken>();
  return tokenClass;
}

}  // namespace

TWaitResult TCancellationToken::WaitFor(quint32 timeout) const {
  std::optional<std::chrono::milliseconds> limit;
  if (timeout != Infinite) limit = std::chrono::milliseconds(timeout);
  return FEvent.Wait(limit) ? TWaitResult::Signaled : TWaitResult::TimeOut;
}

TCancellationTokenSource TCancellationTokenSourceFactory::Create() {
  const std::shared_ptr<TObject> token = TokenClass()->Create();
  if (!std::dynamic_pointer_cast<ICancellationToken>(token))
    throw EException(u"Registered Token class does not implement required interface ICancellationToken"_s);
  const auto managed = std::dynamic_pointer_cast<ICancellationTokenManage>(token);
  if (!managed)
    throw EException(
        u"Registered Token class does not implement required interface ICancellationTokenManage"_s);
  return TCancellationTokenSource(managed);
}

void TCancellationTokenSourceFactory::RegisterTokenClass(const TClassInfo& value) { TokenClass() = &value; }

}  // namespace Tarvo::Http
