// Actions that show in the host how far a run is.
#pragma once

#include "Actions/Base.h"

namespace Tarvo {

class TKQSetEstimatedProgressTotalAction : public TKQAction {
 public:
  static void Describe(TClass<TKQSetEstimatedProgressTotalAction, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  QString FEstimatedProgressTotal = QStringLiteral("100");
};

class TKQSetBuildStatusMessage : public TKQAction {
 public:
  static void Describe(TClass<TKQSetBuildStatusMessage, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  QString FStatusMessage;
  bool FSetColour = false, FSetBold = false, FIsBold = false;
  int FTheColour = 0;
};

// Sends metrics of the run: lines category|metric|value|type, where the type is 0 for a number and 1 for a
// text.
class TKQSetMetricsAction : public TKQAction {
 public:
  static void Describe(TClass<TKQSetMetricsAction, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  void SendMetric(const QString& line);

  TStringList FMetricsList;
};

}  // namespace Tarvo
