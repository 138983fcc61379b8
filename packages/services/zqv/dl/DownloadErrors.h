#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV {

inline std::exception_ptr MakeDownloadError(DL::ErrorType type, const std::string& message,
                                            std::exception_ptr inner = nullptr) {
  return std::make_exception_ptr(DL::DownloadErrorException(type, message, std::move(inner)));
}

// Returns the type of a download error, and none for an error of another class.
inline std::optional<DL::ErrorType> GetDownloadErrorType(const std::exception_ptr& error) {
  std::optional<DL::ErrorType> type;
  rt::WithError<DL::DownloadErrorException>(error, [&](const auto& e) { type = e.GetErrorType(); });
  return type;
}

// Tells whether the error only says that somebody has cancelled the download.
inline bool IsCancelledDownload(const std::exception_ptr& error) {
  return rt::IsError<rt::OperationCanceledException>(error) || GetDownloadErrorType(error) == DL::ErrorType::Cancelled;
}

}  // namespace ZQV
