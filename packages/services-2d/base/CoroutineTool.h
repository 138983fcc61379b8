#pragma once
#include "services-2d/base/MonoSingleton.h"

namespace Kestrum::Framework::Base::Tools {

// Runs routines for code that has no component of its own: `CoroutineTool::GetInstance()->StartRoutine(Report());`
class CoroutineTool : public Singleton::MonoSingleton<CoroutineTool> {
  RT_OBJECT(CoroutineTool)
};

}  // namespace Kestrum::Framework::Base::Tools
