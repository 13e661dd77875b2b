// What buttons of compiler pages open.
#pragma once

#include "Pages/TextEditors.h"

namespace Tarvo {

TTextEditor EditResourceList();  // a text FILE,FILE=IDENTIFIER
TTextEditor ChooseCodePage();    // its number

}  // namespace Tarvo
