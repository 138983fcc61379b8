#pragma once
#include <gtest/gtest.h>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scripting/quilox/core/Instruction.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// What the tests of the visual scripting share. One file of a test program includes it.
namespace script {

using Quillfox::EvalResult;

inline std::vector<std::string> heard;
// Returns what the instructions have said since the last call, with spaces between.
inline std::string Heard() { return rt::Join(" ", std::exchange(heard, {})); }

// Says its label at each evaluation, and is Running for so many of them.
class IN_Say : public Quillfox::BasicInstruction {
  RT_OBJECT(IN_Say)
  explicit IN_Say(std::string label = "", int waits = 0) : label(std::move(label)), waits(waits) {}
  std::string label;
  int waits;
  EvalResult result = EvalResult::Success;
  bool throws = false;
  bool saysHooks = false;
  std::function<void()> onEvaluate, onEnd, onPrewarm;
  Quillfox::TimeSession lastTime;

 protected:
  void OnPrewarm() override { Hook("prewarm", onPrewarm); }
  void OnBegin() override {
    _waited = 0;
    Hook("begin", {});
  }
  EvalResult OnEvaluate(const Quillfox::TimeSession& time) override {
    heard.push_back(label);
    lastTime = time;
    if (onEvaluate) onEvaluate();
    if (throws) throw rt::InvalidOperationException(label + " broke");
    return _waited++ < waits ? EvalResult::Running : result;
  }
  void OnEnd() override { Hook("end", onEnd); }
  void OnDispose() override { Hook("dispose", {}); }

 private:
  void Hook(const char* name, const std::function<void()>& call) {
    if (saysHooks) heard.push_back(label + "." + name);
    if (call) call();
  }
  int _waited = 0;
};

class ScriptTest : public testing::Test {
 protected:
  ScriptTest() { heard.clear(); }
  ~ScriptTest() override { rt::SceneManager::Reset(); }

  // Puts the first object of a content text into the scene, as a copy of what was read.
  rt::Ref<rt::SceneObject> Load(const std::string& text) {
    auto original = rt::SceneReader(rt::ContentText(text, "test.scene"), nullptr).ReadObjects().at(0);
    auto copy = rt::Copy(original);
    rt::DestroyImmediate(original);
    return copy;
  }
  // Runs frames, and returns what was said in each, with "|" between them.
  std::string Frames(int count, double seconds = 0.25) {
    std::vector<std::string> frames;
    for (int i = 0; i < count; ++i) {
      loop.Step(seconds);
      frames.push_back(Heard());
    }
    return rt::Join("|", frames);
  }
  int CountLogged(std::string_view part) const {
    return std::ranges::count_if(log.Lines(), [&](const std::string& line) { return line.find(part) != line.npos; });
  }

  rt::TestLoop loop;
  rt::LogCapture log;
};

}  // namespace script

RT_CLASS(script::IN_Say, RT_BASES(Quillfox::BasicInstruction), RT_FIELD(label), RT_FIELD(waits), RT_FIELD(result),
         RT_FIELD(throws), RT_FIELD(saysHooks));
