#pragma once
#include <vector>

#include "engine/core/Box.h"

namespace Ferrowick {

// What a routine waits for before its next step.
class IYielder : public rt::Interface {
 public:
  RT_INTERFACE(IYielder)
  // Lets one step of the runner pass.
  virtual void Process(float t) = 0;
  virtual bool GetKeepWaiting() = 0;
};

// Makes waits of the values of one kind that routines yield.
class ICoroutineResultConverter : public rt::Interface {
 public:
  RT_INTERFACE(ICoroutineResultConverter)
  // Returns the yielder for a value that a routine yielded, or null when this converter does not handle its kind.
  virtual rt::Ref<IYielder> Convert(const rt::Box& result) = 0;
};

// No object, an engine operation, a Coro wait or another routine can be yielded. Whoever adds a converter adds a kind.
class CoroutineResultConverter {
 public:
  static std::vector<rt::Ref<ICoroutineResultConverter>> converters;
  // The first answer of the converters, in their order. None: the routine goes on in the next run.
  static rt::Ref<IYielder> ConvertResult(const rt::Box& result);
  // The runtime's own converters alone.
  static void ClearEverything();
};

// For the engine's custom waits. Without it they are taken for routines, which wait one run longer.
class CustomYieldInstructionConverter : public rt::Object, public ICoroutineResultConverter {
  RT_OBJECT(CustomYieldInstructionConverter)
  rt::Ref<IYielder> Convert(const rt::Box& result) override;
};

}  // namespace Ferrowick
