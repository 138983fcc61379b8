#pragma once
#include "services-2d/util/Bootstrapper.h"

namespace Kestrum::Net {

// Installs the usual managers of requests. The 2D launch registers it as "Request".
class Bootstrapper : public rt::Object, public ::Kestrum::App::Util::IBootstrapper {
  RT_OBJECT(Bootstrapper)
  void Execute() override;
};

}  // namespace Kestrum::Net
