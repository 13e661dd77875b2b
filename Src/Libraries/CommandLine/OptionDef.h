// What the library asks of an option. Hosts bring the classes.
#pragma once

#include <array>

#include <QString>

namespace Tarvo::CommandLine {

// An option of the command line. An unnamed one takes the next argument that belongs to no other.
class IOptionDefinition {
 public:
  virtual ~IOptionDefinition() = default;

  virtual QString LongName() const = 0;
  virtual QString ShortName() const {
    return {};
  }  // a second name; for an unnamed option, the one that is shown
  virtual QString HelpText() const { return {}; }
  virtual bool HasValue() const { return false; }  // needs a value; not asked of an unnamed option
  virtual bool Required() const { return false; }
  virtual bool PlusFlag() const { return false; }      // marked by " +" in the usage text
  virtual bool IsOptionFile() const { return false; }  // names a file that holds an argument on every line
  virtual bool IsUnnamed() const { return false; }

  // Takes over the value, or raises when it cannot. Not called for a parameter file.
  virtual void Invoke(const QString& value) = 0;
  virtual bool WasFound() const = 0;  // whether it has been invoked
};

// The texts that mean yes and no, in any letter case. An option given without a value is switched on.
inline constexpr std::array<QStringView, 11> trueStrings = {u"True",   u"T",       u"+", u"Yes", u"Y", u"On",
                                                            u"Enable", u"Enabled", u"1", u"-1",  u""};
inline constexpr std::array<QStringView, 9> falseStrings = {u"False", u"F",       u"-",        u"No", u"N",
                                                            u"Off",   u"Disable", u"Disabled", u"0"};

bool StringToBoolean(QStringView text);  // raises for any other text

}  // namespace Tarvo::CommandLine
