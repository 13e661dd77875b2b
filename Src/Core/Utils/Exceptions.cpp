#include "Utils/Exceptions.h"

namespace Tarvo {

QString CurrentExceptionMessage() {
  try {
    throw;
  } catch (const EException& error) {
    return error.GetMessage();
  } catch (const std::exception& error) {
    return QString::fromLocal8Bit(error.what());
  } catch (...) {
    return QStringLiteral("Unknown error");
  }
}

}  // namespace Tarvo
