// Stopwatches that add up over many sections. The process-wide ones are switched off and cost nothing.
#pragma once

#include <chrono>
#include <memory>

#include <QString>

namespace Tarvo {

// Sums the time of all sections between Start and Stop. Used by one thread.
class TAccumilativeStopWatch {
 public:
  explicit TAccumilativeStopWatch(int index) : FIndex(index) {}
  virtual ~TAccumilativeStopWatch() = default;

  virtual quint64 GetAccumilativeElapsedMilliseconds() const;  // less the time of measuring itself
  virtual void Start();
  virtual void Stop();
  virtual void Reset();

  qint64 GetSectionsCounted() const { return FSectionsCounted; }
  int GetIndex() const { return FIndex; }
  void SetSelfInduced(std::chrono::steady_clock::duration time) { FSelfInduced = time; }

 private:
  using TClock = std::chrono::steady_clock;

  TClock::duration FSelfInduced{};
  qint64 FSectionsCounted = 0;
  TClock::duration FElapsed{};
  TClock::time_point FStarted;
  int FIndex;
};

// A stopwatch that does nothing.
class TDummyTAccumilativeStopWatch : public TAccumilativeStopWatch {
 public:
  using TAccumilativeStopWatch::TAccumilativeStopWatch;

  quint64 GetAccumilativeElapsedMilliseconds() const override { return 0; }
  void Start() override {}
  void Stop() override {}
  void Reset() override {}
};

// Stopwatches by name; while timing is switched off, every name leads to the same one.
class TTarvoDebug {
 public:
  TAccumilativeStopWatch& GetAccumilativeTimer(const QString& name);
  QString AccumilativeResult() const { return {}; }

 private:
  TDummyTAccumilativeStopWatch FDummy{0};
};

TTarvoDebug& TRDebug();

// Debug output is switched off too.
class TDebugLogger {
 public:
  static void OutputDebugString(const QString&) {}
};

}  // namespace Tarvo
