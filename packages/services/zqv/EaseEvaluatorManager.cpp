#include "services/zqv/EaseEvaluatorManager.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"

namespace ZQV {

RT_CLASS(IEaseEvaluator);

namespace {
std::vector<rt::Ref<IEaseEvaluator>> _easeEvals;
}

const std::vector<rt::Ref<IEaseEvaluator>>& EaseEvaluatorManager::GetEaseEvaluators() { return _easeEvals; }
void EaseEvaluatorManager::Add(rt::Ref<IEaseEvaluator> eval) { _easeEvals.push_back(std::move(eval)); }
void EaseEvaluatorManager::ClearEverything() { std::exchange(_easeEvals, {}); }

float EaseEvaluatorManager::Evaluate(const rt::Box& ease, float from, float to, float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  if (!ease.IsEmpty()) {
    for (const rt::Ref<IEaseEvaluator>& eval : std::vector(_easeEvals)) {
      try {
        if (eval->CanEvaluate(ease)) return eval->Evaluate(ease, from, to, t);
      } catch (...) {
        rt::LogException(std::current_exception());
      }
    }
  }
  return from + (to - from) * t;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &EaseEvaluatorManager::ClearEverything);
static const rt::ModuleRelease release([](const rt::Module& module) { rt::TakeOut(_easeEvals, rt::IsOf(module)); });

}  // namespace ZQV
