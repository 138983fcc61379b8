#pragma once

namespace ZQV::Impl {

// Returns all services to their state before the start, in their order. A step that fails is logged and stops nobody.
class Cleaner {
 public:
  static void Execute();
};

}  // namespace ZQV::Impl
