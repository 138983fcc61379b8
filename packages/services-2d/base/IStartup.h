#pragma once
#include "engine/tasks/Task.h"

// What objects implement that take part in start-up.
namespace Kestrum::Framework::Base {

class IStartup : public rt::Interface {
 public:
  RT_INTERFACE(IStartup)
  virtual void Startup() = 0;
};

class IAsyncStartup : public rt::Interface {
 public:
  RT_INTERFACE(IAsyncStartup)
  virtual rt::Task<> AsyncStartup() = 0;
};

namespace Singleton {
class IManager : public rt::Interface {
 public:
  RT_INTERFACE(IManager)
  virtual void Init() = 0;
};
}  // namespace Singleton

}  // namespace Kestrum::Framework::Base
