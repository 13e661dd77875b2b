// Keeps senders from running far ahead of the receivers of the whole process.
#pragma once

#include <stop_token>

#include <QtGlobal>

namespace Tarvo {

class TMessagingControl {
 public:
  // True when senders will soon have to wait.
  static bool IncrementGlobalQueueDepth(qint32 count = 1);
  static void DecrementGlobalQueueDepth(qint32 count = 1);
  static qint32 GetGlobalQueueDepth();

  // From 100 queued records on, waits until they have fallen to 50, at most ten minutes. The main thread and
  // threads that never wait go on at once.
  static void PushbackIfNeeded();

  // For threads that others wait for, such as those that deliver records.
  static void NeverWaitOnThisThread();
  // For the threads of a run: a receiver may stop it and wait for its end. So they wait only while records
  // are taken.
  static void WaitOnlyForBusyReceiversAfter(std::stop_token stop);
};

}  // namespace Tarvo
