#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Exception.h"

namespace App::Main {

// Why a sub-app's download ended, beside what can go wrong with single files. The message begins with the type.
class SubAppSuperDownloadException : public rt::Exception {
 public:
  enum class ErrorType : int32_t {
    NetworkDownloadRejected = 0,
    NoStorageSpaceLeft = 1,
    Interrupted = 2,
    NetworkUnreachable = 3,
    NoServerData = 4,
    NoModules = 5
  };
  RT_NESTED_ENUM(ErrorType, NetworkDownloadRejected, NoStorageSpaceLeft, Interrupted, NetworkUnreachable, NoServerData,
                 NoModules)

  explicit SubAppSuperDownloadException(ErrorType type)
      : Exception(rt::EnumName(type) + "\nThe download of a sub-app has ended."), Type(type) {}
  std::string_view GetTypeName() const override { return "SubAppSuperDownloadException"; }

  const ErrorType Type;
};

// What reports call the error of a download: its type, such as "Timeout", or the class of any other error.
std::string NameDownloadError(const std::exception_ptr& error);

}  // namespace App::Main
