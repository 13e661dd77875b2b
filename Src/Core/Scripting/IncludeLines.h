#pragma once

#include <vector>

#include <QString>

namespace Tarvo {

class TKQAction;

// A text may ask for files whose text belongs to the script as well, by comments such as
//
//   //USEUNIT C:\Scripts\Shared.js
//   //USEUNIT "My Functions.js"

// The names in these lines may have variables of the action.
QString ExpandIncludeLines(const QString& text, const QString& commentToken, const TKQAction& action);
std::vector<QString> GetUsedUnits(const QString& text, const QString& commentToken);

}  // namespace Tarvo
