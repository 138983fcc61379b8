#include "sub-apps/downloads/SubAppSuperDownloadException.h"

#include "services/zqv/dl/DL.h"

namespace App::Main {

std::string NameDownloadError(const std::exception_ptr& error) {
  std::string name = rt::TypeNameOf(error);
  rt::WithError<::ZQV::DL::DownloadErrorException>(error,
                                                   [&](const auto& e) { name = rt::EnumName(e.GetErrorType()); });
  rt::WithError<SubAppSuperDownloadException>(error, [&](const auto& e) { name = rt::EnumName(e.Type); });
  return name;
}

}  // namespace App::Main
