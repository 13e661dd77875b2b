// What hosts and plug-ins implement to let people edit options.
#pragma once

#include <memory>

#include <QString>

namespace Tarvo {

class IKQOptionPageOwner;  // belongs to the host
class TKQOptionsObject;

// A page of the host's options dialog, for one group of options.
class IKQOptionPage {
 public:
  virtual ~IKQOptionPage() = default;

  virtual QString GetPageName() const = 0;
  virtual void InitPage(IKQOptionPageOwner& owner) = 0;
  virtual void ReadOptions(const TKQOptionsObject& options) = 0;  // fills the controls
  virtual void WriteOptions(TKQOptionsObject& options) = 0;       // stores what they hold
  virtual void OnPageActivate() = 0;
};

using TOptionPageClass = std::shared_ptr<IKQOptionPage> (*)();

}  // namespace Tarvo
