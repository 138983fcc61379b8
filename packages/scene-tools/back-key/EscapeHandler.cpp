#include "scene-tools/back-key/EscapeHandler.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Text.h"
#include "engine/device/Input.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/union/DidavUrezi.h"
#include "services/product/OpenProtocol.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/scene/Scene.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main {

using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::Core3D::CoreTimer;
using Kestrum::Zaziv::Core3D::NativeCallbackInterface;

// Seconds.
constexpr double kShortestInterval = 0.75;
constexpr double kLongestDoublePress = 2.5;

// An app that cannot save can still be left.
static void SaveEverything() {
  if (auto provider = ZQV::Save::GetProvider()) provider->Save();
}

void EscapeHandler::Initialize() {
  _handlers.emplace();
  if (DidavUrezi::CheatEnabled) {
    if (auto group = ZQV::Cheat::GetGroupNIMBO())
      group->AddCheat(ZQV::Cheat::Entry::Button("模拟设备返回键", [] { OnBackPress(); }));
  }
  CoreTimer::Remove(_frameLoopId);
  _frameLoopId = CoreTimer::AddFrameLoop(&PollKey);
  NativeCallbackInterface::SetNativeHandler("OnBackPress", &OnBackPress);
}

void EscapeHandler::PollKey() {
  if (rt::Input::GetKeyDown(rt::KeyCode::Escape)) OnBackPress();
}

void EscapeHandler::RegisterHandler(const Handler& handler, const rt::CancelToken& token) {
  if (!_handlers || token.IsCancelled()) return;
  const int id = ++_lastId;
  const auto known = std::ranges::find(*_handlers, handler, &Registration::handler);
  if (known != _handlers->end())
    known->id = id;
  else
    _handlers->push_back({handler, id});
  if (!token.CanBeCancelled()) return;
  token.Register([id] {
    if (_handlers) rt::TakeOut(*_handlers, [id](const Registration& each) { return each.id == id; });
  });
}

void EscapeHandler::UnRegisterHandler(const Handler& handler) {
  if (_handlers) rt::TakeOut(*_handlers, [&](const Registration& each) { return each.handler == handler; });
}

void EscapeHandler::OnBackPress(const std::string& /*data*/) {
  // A game that is leaving has nobody left who could answer.
  if (!_handlers || DidavUrezi::GameExiting()) return;
  const double now = rt::Time::GetRealTime();
  if (now - _lastBackPress < kShortestInterval) return;
  _lastBackPress = now;
  auto session = ZQV::Scene::GetCurrentSession();
  if (session && session->GetState() != ZQV::Scene::SwitchSessionState::Ended)
    return ZQV::Log::Info("当前正在场景跳转，忽略此次返回键请求。");
  if (AskHandlers()) return;
  rt::Guarded([&] {
    if (_defaultHandler)
      _defaultHandler();
    else
      UseDefaultHandler();
  });
}

// A handler may take itself or others away.
bool EscapeHandler::AskHandlers() {
  const std::vector<Registration> asked = *_handlers;
  for (size_t i = asked.size(); i-- > 0;) {
    if (!_handlers) return true;
    const Handler& handler = asked[i].handler;
    if (!std::ranges::count(*_handlers, handler, &Registration::handler)) continue;
    try {
      if (handler()) return true;
    } catch (...) {
      rt::LogException(std::current_exception());
    }
  }
  return false;
}

void EscapeHandler::UseDefaultHandler() {
  SaveEverything();
  if (DidavUrezi::IsIphone() || DidavUrezi::IsHarmony()) return;
  if (DidavUrezi::IsPreview) return DoubleClickEscape();
  auto info = ZQV::Sys::GetInfo();
  if (info->GetChannelInfo()->IsForeignChannel() || info->GetLanguage() != "zh") return GoogleEscape();
  Kestrum::Nimbo::Product::OpenProtocol::ShowClosingAdvertisement();
}

void EscapeHandler::GoogleEscape() {
  if (ZQV::Scene::GetGoBackManager()->Peek(ZQV::Scene::Tag::Module))
    ZQV::Scene::GoBack();
  else
    DoubleClickEscape();
}

void EscapeHandler::DoubleClickEscape() {
  const double now = rt::Time::GetRealTime();
  if (now - _lastPress > kLongestDoublePress) {
    _lastPress = now;
    std::string text = GetToastText(rt::ToLower(ZQV::Sys::GetInfo()->GetLanguage()));
    return ZQV::Request::Route("kestrum://util/showToast", {{"toastStr", text}, {"isForce", true}});
  }
  SaveEverything();
  ZQV::Request::Route("kestrum://base/exit");
}

std::string EscapeHandler::GetToastText(const std::string& language) {
  static constexpr std::pair<std::string_view, const char*> kTexts[] = {
      {"zh", "再按一次退出"},
      {"zht", "再按一次結束"},
      {"ja", "もう一度押すと終了します"},
      {"ko", "한번 더 누르시면 종료됩니다"},
      {"th", "กรุณากดอีกครั้งหากต้องการออกจากระบบ"},
      {"vi", "Hãy đăng xuất"},
      {"id", "Log out"},
      {"pl", "Wciśnij ponownie, by wyjść."},
      {"es", "Pulse De Nuevo Para Salir"},
      {"it", "Premere di nuovo per uscire"},
      {"tr", "Çıkmak için tekrar basın"},
      {"ru", "Нажмите снова для выхода"},
      {"fr", "Appuyer encore une fois pour quitter"},
      {"de", "Zum Beenden erneut drücken"},
      {"ar", "إضغط مرة أخرى للخروج"},
      {"pt", "Por favor, log-out"},
      {"hi", "फिर से खेल खेलें"},
  };
  auto found = std::ranges::find(kTexts, language, &std::pair<std::string_view, const char*>::first);
  return found == std::end(kTexts) ? "Press again to exit" : found->second;
}

void EscapeHandler::ClearEverything() {
  _handlers.reset();
  _defaultHandler = nullptr;
  _lastPress = kNever;
  _lastBackPress = rt::Time::GetRealTime();
  CoreTimer::Remove(_frameLoopId);
  _frameLoopId = 0;
}

const rt::StateReset EscapeHandler::_reset(rt::Until::ProcessEnds, [] {
  _handlers.reset();
  _defaultHandler = nullptr;
  _lastPress = _lastBackPress = kNever;
  _frameLoopId = 0;
});
static const rt::StateReset gameReset([] { EscapeHandler::SetDefaultHandler(nullptr); });

}  // namespace App::Main
