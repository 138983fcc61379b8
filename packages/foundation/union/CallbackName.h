#pragma once
#include <algorithm>
#include <cstddef>

namespace Kestrum::Zaziv {

// The name of a callback, as the argument of a template.
struct CallbackName {
  template <size_t N>
  consteval CallbackName(const char (&name)[N]) {
    std::copy_n(name, N, text);
  }
  char text[48] = {};
};

}  // namespace Kestrum::Zaziv
