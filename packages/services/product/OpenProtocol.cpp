#include "services/product/OpenProtocol.h"

#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::Product {

using ::ZQV::Request;

void OpenProtocol::ShowClosingAdvertisement() {
  ::ZQV::Log::Info("showExitGameDialog");
  Request::Route("kestrum://game/showExitGameDialog");
}

std::string OpenProtocol::GetStringForKey(const std::string& key) {
  if (rt::Application::Get().isEditor) return "";
  std::optional<std::string> answer;
  Request::Route("kestrum://base/getStringForKey", answer, {{"key", key}});
  const std::string value = answer.value_or("");
  const bool isWelcomeState = key == "welcome_re_state";
  if (value.empty()) {
    if (isWelcomeState) return "2";
    rt::Log("获取到的广告开关的key值为空，安卓默认为开启所以返回1");
    return "1";
  }
  if (value == "0") return "0";
  if (!isWelcomeState) return "1";
  rt::Log("welcome_re_state0：" + value);
  return value;
}

}  // namespace Kestrum::Nimbo::Product
