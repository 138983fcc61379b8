#include "sub-apps/downloads/SubAppSuperDownloadException.h"

#include "services/zqv/dl/DownloadErrors.h"

namespace App::Main {

std::string NameDownloadError(const std::exception_ptr& error) {
  std::string name = rt::TypeNameOf(error);
  if (const auto type = ::ZQV::GetDownloadErrorType(error)) name = rt::EnumName(*type);
  rt::WithError<SubAppSuperDownloadException>(error, [&](const auto& e) { name = rt::EnumName(e.Type); });
  return name;
}

}  // namespace App::Main
