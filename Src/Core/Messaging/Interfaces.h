// The path of every event of a run: a sender posts a record on a channel, and each dispatcher of the channel
// hands it to its target.
#pragma once

#include <functional>
#include <memory>

#include <QString>

#include "Utils/DateTime.h"

namespace Tarvo {

// The head of every record. Records carry values, never references into the action tree; once posted they
// are only read, by several threads at once.
struct TCoreMessage {
  explicit TCoreMessage(quint32 id) : MsgID(id) {}

  // The record itself; only when MsgID is T::ID.
  template <class T>
  const T& As() const {
    return static_cast<const T&>(*this);
  }

  quint32 MsgID;
  TDateTime MessageDateTime = TDateTime::Now();
};

// The base of a kind of record; each kind has its own number.
template <quint32 Id>
struct TCoreMessageOf : TCoreMessage {
  static constexpr quint32 ID = Id;
  TCoreMessageOf() : TCoreMessage(Id) {}
};

// What receives the records of a dispatcher. It picks by MsgID and ignores what it does not know.
class IMessageTarget {
 public:
  virtual ~IMessageTarget() = default;
  virtual void HandleMessage(const TCoreMessage& message) = 0;
};

class IMessageChannel;

// Hands the records of one channel to one target, in the order in which they were posted.
class IMessageDispatcher {
 public:
  virtual ~IMessageDispatcher() = default;

  // Moves the dispatcher to another channel, or to none. The channel keeps the dispatcher alive.
  virtual void SetChannel(const std::shared_ptr<IMessageChannel>& channel) = 0;
  virtual std::shared_ptr<IMessageChannel> GetChannel() const = 0;

  // Without a target, records are dropped. The dispatcher does not keep its target alive.
  virtual void SetTarget(const std::weak_ptr<IMessageTarget>& target) = 0;
  virtual std::shared_ptr<IMessageTarget> GetTarget() const = 0;

  virtual void SetEnabled(bool enabled) = 0;
  virtual bool GetEnabled() const = 0;

  virtual void PostMessage(const std::shared_ptr<const TCoreMessage>& message) = 0;
};

using TOnErrorMethod = std::function<void(const QString& errorMessage)>;

class IMessageChannel {
 public:
  virtual ~IMessageChannel() = default;

  virtual bool GetEnabled() const = 0;  // while disabled, records are dropped
  virtual void SetEnabled(bool enabled) = 0;
  virtual QString GetOwnerID() const = 0;
  virtual void SetOwnerID(const QString& id) = 0;
  virtual bool GetIncludeParentID() const = 0;
  virtual void SetIncludeParentID(bool include) = 0;
  virtual TOnErrorMethod GetOnError() const = 0;
  virtual void SetOnError(TOnErrorMethod method) = 0;
  virtual void HandleError(const QString& errorMessage) = 0;

  virtual void Subscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) = 0;
  virtual void UnSubscribe(const std::shared_ptr<IMessageDispatcher>& dispatcher) = 0;

  // May wait while the dispatchers of the process are far behind (see Messaging/Control.h).
  virtual void PostMessage(const std::shared_ptr<const TCoreMessage>& message) = 0;

  //   channel.Post(TCoreActionProgressMessage{.ActionID = id, .Progress = 50});
  template <class T>
  void Post(T message) {
    if (GetEnabled()) PostMessage(std::make_shared<const T>(std::move(message)));
  }
};

}  // namespace Tarvo
