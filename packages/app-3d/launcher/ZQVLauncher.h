#pragma once
#include <string>

#include "foundation/ks-brio/IEaseEvaluator.h"
#include "services/zqv/EaseEvaluatorManager.h"

namespace App::Main {

// Brings up what games' code asks for by static calls: files, logs, saves, assets. Most of it starts on first use.
class ZQVLauncher {
 public:
  static void Execute(const std::string& appId);
};

// Lets the services' tweens run on the utility library's curves.
class AppEaseEvaluator : public rt::Object, public ::ZQV::IEaseEvaluator {
  RT_OBJECT(AppEaseEvaluator)
  using Evaluator = Kestrum::Brio::IEaseEvaluator;
  bool CanEvaluate(const rt::Box& ease) const override { return rt::Is<Evaluator>(ease.GetObject()); }
  float Evaluate(const rt::Box& ease, float from, float to, float t) const override {
    return ease.Get<rt::Ref<Evaluator>>()->Evaluate(from, to, t);
  }
};

}  // namespace App::Main
