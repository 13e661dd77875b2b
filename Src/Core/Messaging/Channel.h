// The two kinds of message channels.
#pragma once

#include <atomic>
#include <vector>

#include "Messaging/Interfaces.h"
#include "Utils/Guarded.h"

namespace Tarvo {

// Hands each record to its subscribers, in the order of their subscription.
class TTarvoMessageChannel : public IMessageChannel {
 public:
  bool GetEnabled() const override { return FEnabled; }
  void SetEnabled(bool enabled) override { FEnabled = enabled; }
  QString GetOwnerID() const override { return FOwnerID.Get(); }
  void SetOwnerID(const QString& id) override { FOwnerID.Set(id); }
  bool GetIncludeParentID() const override { return FIncludeParentID; }
  void SetIncludeParentID(bool include) override { FIncludeParentID = include; }
  TOnErrorMethod GetOnError() const override { return FOnError.Get(); }
  void SetOnError(TOnErrorMethod method) override { FOnError.Set(std::move(method)); }
  void HandleError(const QString& errorMessage) override;

  void Subscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) override;
  void UnSubscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) override;
  void PostMessage(const std::shared_ptr<const TCoreMessage>& message) override;

 private:
  using TDispatchers = std::vector<std::shared_ptr<IMessageDispatcher>>;

  // Replaced as a whole by every change, so posting shares it without copying.
  TGuarded<std::shared_ptr<const TDispatchers>> FDispatchers{std::make_shared<const TDispatchers>()};
  std::atomic<bool> FEnabled = true, FIncludeParentID = false;
  TGuarded<QString> FOwnerID;
  TGuarded<TOnErrorMethod> FOnError;
};

// The variable channel of an included project: the channel of the calling project under an identifier of its
// own ("parent,own" when the parent's is included).
class TTarvoMessageChannelProxy : public IMessageChannel {
 public:
  explicit TTarvoMessageChannelProxy(std::shared_ptr<IMessageChannel> actualChannel)
      : FActualChannel(std::move(actualChannel)) {}

  QString GetOwnerID() const override;
  void SetOwnerID(const QString& id) override { FOwnerID.Set(id); }
  bool GetIncludeParentID() const override { return FIncludeParentID; }
  void SetIncludeParentID(bool include) override { FIncludeParentID = include; }

  bool GetEnabled() const override { return FActualChannel->GetEnabled(); }
  void SetEnabled(bool enabled) override { FActualChannel->SetEnabled(enabled); }
  TOnErrorMethod GetOnError() const override { return FActualChannel->GetOnError(); }
  void SetOnError(TOnErrorMethod method) override { FActualChannel->SetOnError(std::move(method)); }
  void HandleError(const QString& errorMessage) override { FActualChannel->HandleError(errorMessage); }
  void Subscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) override {
    FActualChannel->Subscribe(dispatcher);
  }
  void UnSubscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) override {
    FActualChannel->UnSubscribe(dispatcher);
  }
  void PostMessage(const std::shared_ptr<const TCoreMessage>& message) override {
    FActualChannel->PostMessage(message);
  }

 private:
  const std::shared_ptr<IMessageChannel> FActualChannel;
  TGuarded<QString> FOwnerID;
  std::atomic<bool> FIncludeParentID = false;
};

}  // namespace Tarvo
