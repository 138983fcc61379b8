#pragma once
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Brio {

class GlobalToken {
 public:
  // Cancelled by itself or by any of the tokens.
  static rt::Ref<rt::CancelSource> CreateSource(std::vector<rt::CancelToken> tokens = {}) {
    return tokens.empty() ? rt::New<rt::CancelSource>() : rt::CancelSource::Linked(std::move(tokens));
  }
};

}  // namespace Kestrum::Brio
