#include "services-2d/request/Bootstrapper.h"

#include "services-2d/request/default/RequestManagers.h"

RT_CLASS(Kestrum::Net::Bootstrapper, RT_BASES(Kestrum::App::Util::IBootstrapper));

void Kestrum::Net::Bootstrapper::Execute() {
  Request::SetInstance(rt::New<Default::HttpRequestManager>());
  Request::SetInstance(rt::New<Default::KSServerRequestManager>());
}
