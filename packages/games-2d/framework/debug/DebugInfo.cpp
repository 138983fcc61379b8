#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Text.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/touch/TouchEvent.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/event-listener/CustomEventListener.h"

// Figures on the screen for developers, which a long press shows and hides. These components stand on objects of the 2D
// framework's scenes.
namespace Kestrum::Others {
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

// Raises an event when a touch has stayed on its object for long enough.
class DILongPress : public rt::Behaviour {
  RT_OBJECT(DILongPress)
  float LongPressDuration = 0.9f;
  rt::Ref<rt::AuthoredEvent<>> onLongPress = rt::New<rt::AuthoredEvent<>>();

 private:
  void OnCreated() override {
    touchEvent = TouchManager::BindTouch(GetSceneObject(), false);
    touchEvent->callbackBegan->Add({rt::WeakRef(this), &DILongPress::OnTouchBegan});
    touchEvent->callbackEnded->Add({rt::WeakRef(this), &DILongPress::OnTouchEnded});
  }

  void OnFrame() override {
    if (!_pressed || rt::Time::GetRealTime() - _pressedTime < double(LongPressDuration) - rt::Time::kTolerance) return;
    _pressed = false;
    onLongPress->Invoke();
  }

  int OnTouchBegan(rt::Vector2, int) {
    _pressed = true;
    _pressedTime = rt::Time::GetRealTime();
    return 0;
  }

  int OnTouchEnded(rt::Vector2, int) {
    _pressed = false;
    return 0;
  }

  rt::Ref<Modules::Touch::TouchEvent> touchEvent;
  bool _pressed = false;
  double _pressedTime = 0;
};
RT_CLASS(DILongPress, RT_BASES(rt::Behaviour), RT_FIELD(LongPressDuration), RT_FIELD(onLongPress));

// Lights a graphic up while its object is touched.
class DLFlashGraphic : public rt::Behaviour {
  RT_OBJECT(DLFlashGraphic)
  float DecayTime = 0.15f;
  rt::Color DefaultColor{1, 1, 1, 0};
  rt::Color FlashColor{1, 1, 1, 1};
  rt::Ref<rt::Graphic> Target;

  void Flash() {
    Fade(FlashColor, 0);
    Fade(DefaultColor, DecayTime);
    _isHoldingUntilNextPress = false;
  }

  // Stays lit until the next touch has ended.
  void FlashAndHoldUntilNextPress() {
    Fade(FlashColor, 0);
    _isHoldingUntilNextPress = true;
  }

 private:
  void OnCreated() override {
    touchEvent = TouchManager::BindTouch(GetSceneObject(), false);
    touchEvent->callbackBegan->Add({rt::WeakRef(this), &DLFlashGraphic::OnTouchBegan});
    touchEvent->callbackEnded->Add({rt::WeakRef(this), &DLFlashGraphic::OnTouchEnded});
  }

  void OnEnabled() override {
    if (!_isHoldingUntilNextPress) Fade(DefaultColor, 0);
  }

  void Fade(rt::Color color, float duration) {
    if (!Target) return;
    rt::Tweens::Kill(Target);
    if (duration > 0)
      rt::Tweens::Tint(Target, color, duration)->SetEase(rt::Ease::Linear)->SetUnscaled();
    else
      Target->SetColor(color);
  }

  int OnTouchBegan(rt::Vector2, int) {
    Fade(FlashColor, 0);
    _isHoldingUntilNextPress = false;
    return 0;
  }

  int OnTouchEnded(rt::Vector2, int) {
    if (!_isHoldingUntilNextPress) Fade(DefaultColor, DecayTime);
    return 0;
  }

  rt::Ref<Modules::Touch::TouchEvent> touchEvent;
  bool _isHoldingUntilNextPress = false;
};
RT_CLASS(DLFlashGraphic, RT_BASES(rt::Behaviour), RT_FIELD(DecayTime), RT_FIELD(DefaultColor), RT_FIELD(FlashColor),
         RT_FIELD(Target), RT_METHOD(Flash), RT_METHOD(FlashAndHoldUntilNextPress));

// Writes memory, frame rate and frame time into the text on its object, and logs when and from what the framework was
// built. A DILongPress on the parent or below it switches the text; scripts hear of it by the event "DebugInfo".
class DebugInfo : public rt::Behaviour {
  RT_OBJECT(DebugInfo)
  // Takes {"ShowDebug": true} or false.
  void OnHandleDebugInfo(const std::string& data) {
    const auto values = Brio::KSJson::Deserialize<rt::OrderedMap<std::string, bool>>(data);
    const auto show = values.find("ShowDebug");
    if (show == values.end()) return;
    isShow = show->second;
    if (!isShow && _text) _text->SetText("");
  }

 private:
  void OnCreated() override {
    _text = GetComponent<rt::Text>();
    if (!_text) return rt::LogWarning("The frame counter needs a text component on " + GetName());
    const rt::Ref<rt::Transform> parent = GetTransform()->GetParent();
    const auto longPress = parent ? parent->GetComponentInChildren<DILongPress>() : nullptr;
    if (longPress) longPress->onLongPress->AddListener({rt::WeakRef(this), &DebugInfo::OnHandle});
  }

  void OnStarted() override {
    ReadFrameWorkInfo();
    if (!GetTransform()->GetParent()) KeepAlone();
    m_lastUpdateShowTime = rt::Time::GetRealTime();
  }

  void OnFrame() override {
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

  void OnHandle() {
    const std::string data = Brio::KSJson::Serialize(rt::OrderedMap<std::string, bool>{{"ShowDebug", !isShow}});
    isShow = !isShow;
    CustomEventListener::DispatchEvent(rt::EnumName(Modules::EventListener::CustomEventMsg::DebugInfo), data);
    OnHandleDebugInfo(data);
  }

  std::string HandleInfo() {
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

  // Stays when the scene goes, in place of what has stayed since an earlier visit to it.
  void KeepAlone() {
    static rt::WeakRef<DebugInfo> kept;
    if (const auto earlier = std::exchange(kept, rt::WeakRef(this)).Lock()) rt::Destroy(earlier->GetSceneObject());
    rt::SceneManager::KeepAcrossLoads(GetSceneObject());
  }

  static void ReadFrameWorkInfo() {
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

  float m_updateTime = 0.05f;
  double m_lastUpdateShowTime = 0;
  int m_frames = 0;
  float m_frameDeltaTime = 0;
  float m_FPS = 0;
  bool isShow = true;
  rt::Ref<rt::Text> _text;
  int64_t _maxAllocatedMemory = 0, _maxReservedMemory = 0;  // in MB
};
RT_CLASS(DebugInfo, RT_BASES(rt::Behaviour), RT_FIELD(m_updateTime).Hidden().With(rt::Serialized));

}  // namespace Kestrum::Others
