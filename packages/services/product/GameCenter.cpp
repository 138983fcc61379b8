/*
 * Passes requests for the parents' page, the agreement and the login state to the host's routes,
 * with the channel deciding what applies oversea.
 */
#include "services/product/GameCenter.h"

#include "engine/device/Application.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::Product {

using ::ZQV::Request;
using ::ZQV::Sys;

// Either flag is enough, so a mainland channel that is marked as oversea is treated like a foreign
// one.
static bool IsOversea() {
  rt::Ref<Sys::IChannelInfo> channel = Sys::GetInfo()->GetChannelInfo();
  return channel->IsForeignChannel() || channel->IsMainlandChannelOversea();
}

bool GameCenter::GetCommonNeedShowParentCenter() { return !IsOversea(); }

void GameCenter::ShowParentCenter() {
  ::ZQV::Log::Info("家长中心展示");
  Request::Route("kestrum://business/showParentCenter");
}

void GameCenter::ShowPrivacyAgreement() {
  if (rt::Application::Get().isEditor) return;
  if (IsOversea())
    Request::Route("kestrum://account/showOverseaAgreement");
  else
    Request::Route("kestrum://account/showPrivacyAgreement", {{"isVertical", Sys::GetInfo()->IsPortrait()}});
}

bool GameCenter::IsLogin() {
  bool isLogin = false;
  // A route that reports failure counts as not logged in.
  return Request::Route("kestrum://account/isLogin", isLogin) && isLogin;
}

}  // namespace Kestrum::Nimbo::Product
