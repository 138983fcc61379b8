#pragma once
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

// The registry's log. Silent while the log service is not up, as late in the app's clean-up.
namespace Kestrum::Nimbo::SubAppSys::RegistryLog {

inline void Info(const std::string& text) {
  if (auto logger = SubAppMan::GetLogger()) logger->Info(text);
}
inline void Warning(const std::string& text) {
  if (auto logger = SubAppMan::GetLogger()) logger->Warning(text);
}
inline void Error(const rt::Box& content) {
  if (auto logger = SubAppMan::GetLogger()) logger->Error(content);
}
inline void Exception(const std::exception_ptr& error) {
  if (auto logger = SubAppMan::GetLogger()) logger->Exception(error);
}

}  // namespace Kestrum::Nimbo::SubAppSys::RegistryLog
