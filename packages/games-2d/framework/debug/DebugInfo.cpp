#include "games-2d/framework/debug/DebugInfo.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "foundation/ksjson/KSJson.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/event-listener/CustomEventListener.h"

namespace Kestrum::Others {

RT_CLASS(DILongPress, RT_BASES(rt::Behaviour), RT_FIELD(LongPressDuration), RT_FIELD(onLongPress));
RT_CLASS(DLFlashGraphic, RT_BASES(rt::Behaviour), RT_FIELD(DecayTime), RT_FIELD(DefaultColor), RT_FIELD(FlashColor),
         RT_FIELD(Target), RT_METHOD(Flash), RT_METHOD(FlashAndHoldUntilNextPress));
RT_CLASS(DebugInfo, RT_BASES(rt::Behaviour), RT_FIELD(m_updateTime).Hidden().With(rt::Serialized));

namespace {

using Modules::EventListener::CustomEventListener;
using Modules::Touch::TouchManager;

// The lines of the framework's version file.
std::string _frameWorkUpdateTime, _branchName;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _frameWorkUpdateTime.clear();
  _branchName.clear();
});

// Returns nothing where there is none. The index of the package leaves its folder out.
std::string ReadVersionFile() {
  if (!rt::AppFolders::AreSet()) return "";
  try {
    const auto bytes = rt::FileAddress(rt::AppFolders::GetStreamingAssets() + "/aa/version.md").ReadAllBytes();
    return rt::DecodeText(bytes);
  } catch (const rt::IOException&) {
    return "";
  }
}

}  // namespace

void DILongPress::OnCreated() {
  touchEvent = TouchManager::BindTouch(GetSceneObject(), false);
  touchEvent->callbackBegan->Add({rt::WeakRef(this), &DILongPress::OnTouchBegan});
}

int DILongPress::OnTouchBegan(rt::Vector2, int) {
  _pressed = true;
  _pressedTime = rt::Time::GetRealTime();
  return 0;
}

void DILongPress::OnFrame() {
  if (!_pressed || rt::Time::GetRealTime() - _pressedTime < double(LongPressDuration) - rt::Time::kTolerance) return;
  _pressed = false;
  onLongPress->Invoke();
}

void DLFlashGraphic::OnCreated() {
  touchEvent = TouchManager::BindTouch(GetSceneObject(), false);
  touchEvent->callbackBegan->Add({rt::WeakRef(this), &DLFlashGraphic::OnTouchBegan});
  touchEvent->callbackEnded->Add({rt::WeakRef(this), &DLFlashGraphic::OnTouchEnded});
}

void DLFlashGraphic::OnEnabled() {
  if (!_isHoldingUntilNextPress) Fade(DefaultColor, 0);
}

void DLFlashGraphic::Fade(rt::Color color, float duration) {
  if (!Target) return;
  rt::Tweens::Kill(Target);
  if (duration > 0)
    rt::Tweens::Tint(Target, color, duration)->SetEase(rt::Ease::Linear)->SetUnscaled();
  else
    Target->SetColor(color);
}

int DLFlashGraphic::OnTouchBegan(rt::Vector2, int) {
  Fade(FlashColor, 0);
  _isHoldingUntilNextPress = false;
  return 0;
}

int DLFlashGraphic::OnTouchEnded(rt::Vector2, int) {
  if (!_isHoldingUntilNextPress) Fade(DefaultColor, DecayTime);
  return 0;
}

void DLFlashGraphic::Flash() {
  Fade(FlashColor, 0);
  Fade(DefaultColor, DecayTime);
  _isHoldingUntilNextPress = false;
}

void DLFlashGraphic::FlashAndHoldUntilNextPress() {
  Fade(FlashColor, 0);
  _isHoldingUntilNextPress = true;
}

void DebugInfo::OnCreated() {
  _text = GetComponent<rt::Text>();
  if (!_text) return rt::LogWarning("The frame counter needs a text component on " + GetName());
  const rt::Ref<rt::Transform> parent = GetTransform()->GetParent();
  const auto longPress = parent ? parent->GetComponentInChildren<DILongPress>() : nullptr;
  if (longPress) longPress->onLongPress->AddListener({rt::WeakRef(this), &DebugInfo::OnHandle});
}

void DebugInfo::OnStarted() {
  ReadFrameWorkInfo();
  if (!GetTransform()->GetParent()) rt::SceneManager::KeepAcrossLoads(GetSceneObject());
  m_lastUpdateShowTime = rt::Time::GetRealTime();
}

void DebugInfo::OnFrame() {
  if (!isShow || !_text) return;
  ++m_frames;
  const double now = rt::Time::GetRealTime(), elapsed = now - m_lastUpdateShowTime;
  if (elapsed <= 0 || elapsed < double(m_updateTime) - rt::Time::kTolerance) return;
  m_FPS = float(m_frames / elapsed);
  m_frameDeltaTime = float(elapsed / m_frames);
  m_frames = 0;
  m_lastUpdateShowTime = now;
  _text->SetText(HandleInfo());
}

std::string DebugInfo::HandleInfo() {
  constexpr int64_t kMega = 1024 * 1024;
  const rt::MemoryUse memory = rt::GetMemoryUse();
  const int64_t allocated = memory.allocated / kMega;
  _maxAllocatedMemory = std::max(_maxAllocatedMemory, allocated);
  _maxReservedMemory = std::max(_maxReservedMemory, memory.reserved / kMega);
  return fmt::format(
      " MaxAllocated:{}M\n MaxReserved:{}M\n AllMemory:{}M\n MonoUsed:{:.2f}M\n<color='{}'> FPS:{:.2f}\n</color> "
      "间隔:{:.3f}",
      _maxAllocatedMemory, _maxReservedMemory, allocated, double(memory.heap) / double(kMega),
      m_FPS >= 40 ? "#FFFFFF" : "#FF0000", m_FPS, m_frameDeltaTime);
}

void DebugInfo::OnHandle() {
  const std::string data = Brio::KSJson::Serialize(rt::OrderedMap<std::string, bool>{{"ShowDebug", !isShow}});
  isShow = !isShow;
  CustomEventListener::DispatchEvent(rt::EnumName(Modules::EventListener::CustomEventMsg::DebugInfo), data);
  OnHandleDebugInfo(data);
}

void DebugInfo::OnHandleDebugInfo(const std::string& data) {
  const auto values = Brio::KSJson::Deserialize<rt::OrderedMap<std::string, bool>>(data);
  const auto show = values.find("ShowDebug");
  if (show == values.end()) return;
  isShow = show->second;
  if (!isShow && _text) _text->SetText("");
}

void DebugInfo::ReadFrameWorkInfo() {
  if (!App::Info::IsDebug) return;
  if (_frameWorkUpdateTime.empty() || _branchName.empty()) {
    std::string time, branch;
    for (const std::string& line : rt::SplitLines(ReadVersionFile())) {
      if (line.find("time") != std::string::npos)
        time = line;
      else if (line.find("branch") != std::string::npos)
        branch = line;
      if (!time.empty() && !branch.empty()) break;
    }
    if (!time.empty()) _frameWorkUpdateTime = time;
    if (!branch.empty()) _branchName = branch;
  }
  if (!_frameWorkUpdateTime.empty()) rt::Log("FrameWork" + _frameWorkUpdateTime);
  if (!_branchName.empty()) rt::Log("FrameWork " + _branchName);
}

}  // namespace Kestrum::Others
