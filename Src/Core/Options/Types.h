#pragma once

namespace Tarvo {

enum class TKQOptionType { ktUser, ktMachine };  // the options of one user, or those of all users

}  // namespace Tarvo
