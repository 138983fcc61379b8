#pragma once
#include "services-2d/util/Bootstrapper.h"

namespace Kestrum::DownLoad::Default {

// Installs the services below and the verifiers "md5", "sha1" and "crc32". The 2D launch registers it as "DL".
class Bootstrapper : public rt::Object, public ::Kestrum::App::Util::IBootstrapper {
  RT_OBJECT(Bootstrapper)
  void Execute() override;
};

}  // namespace Kestrum::DownLoad::Default
