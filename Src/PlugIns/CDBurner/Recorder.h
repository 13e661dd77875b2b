// Drives that write discs.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <QIODevice>

#include "PlugIns/CDBurner/DiscTexts.h"

namespace Tarvo {

enum class TDiscState { None, NotSupported, Blank, Appendable, Full };

// What is in a drive.
struct TDisc {
  TDiscState State = TDiscState::None;
  int Type = 0;  // for GetMediaTypeString

  bool IsSupported() const { return State != TDiscState::None && State != TDiscState::NotSupported; }
};

// A drive with its disc. Whatever it cannot do raises an EDiscError.
class IRecorder {
 public:
  virtual ~IRecorder() = default;

  virtual QString GetDevice() const = 0;  // such as /dev/sr0
  virtual QString GetProductId() const = 0;
  virtual TDisc GetDisc() = 0;

  // Told from time to time; the action is one of FormatDataWriteActionToString. False cancels the write.
  using TWriteProgress = std::function<bool(int action, int percent)>;
  // Writes the whole image to a blank disc, which takes no further sessions once it is closed.
  virtual void Write(QIODevice& image, bool closeDisc, const TWriteProgress& progress) = 0;
  // Quick: only what tells where the files are.
  virtual void Erase(bool quick, const std::function<void(int percent)>& progress) = 0;
  virtual void Eject() = 0;
  virtual void CloseTray() = 0;
};

// All recorders of a machine. Whoever has others registers them in the container.
class IRecorders {
 public:
  virtual ~IRecorders() = default;
  virtual std::vector<std::shared_ptr<IRecorder>> GetRecorders() = 0;
};

std::vector<std::shared_ptr<IRecorder>> GetRecorders();
// A file that takes the place of a disc, by the name stdio:/path. It is rewritable.
std::shared_ptr<IRecorder> NewFileRecorder(const QString& device, const QString& productId);

QString GetBurnerText(const IRecorder& recorder);  // by which aliases know it

}  // namespace Tarvo
