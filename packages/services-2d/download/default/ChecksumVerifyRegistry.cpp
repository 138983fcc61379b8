/*
 * Keeps verifier classes under lower-case names and makes a new verifier at each request. Register
 * does all the checking, so GetVerifier can make and cast the class it finds without further
 * tests.
 */
#include "services-2d/download/default/ChecksumVerifyRegistry.h"

#include <map>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"

namespace Kestrum::DownLoad::Default {

// Holds only pointers, so a registered type must live as long as its entry.
static std::map<std::string, const rt::Type*> _registry;
static const rt::StateReset reset(rt::Until::ProcessEnds, &ChecksumVerifyRegistry::Purge);

void ChecksumVerifyRegistry::Register(const std::string& type, const rt::Type& verifierType, bool overwrite) {
  if (rt::IsBlank(type)) throw rt::ArgumentNullException("type");
  std::string key = rt::ToLower(type);
  if (!overwrite && _registry.contains(key)) throw rt::InvalidOperationException("已经有相同type的ChecksumVerifier");
  _registry.erase(key);
  std::string named = "verifierType: " + std::string(verifierType.GetFullName());
  if (!verifierType.IsSubclassOf(rt::TypeOf<IChecksumVerifier>()))
    throw rt::NotSupportedException(named + " 必须实现IChecksumVerifier才行");
  try {
    // The instance is thrown away. Making it once shows now, and not in the middle of a download,
    // whether the class can be made without arguments.
    verifierType.Make();
  } catch (const rt::NotSupportedException&) {
    throw rt::NotSupportedException(named + " 缺少一个公开无参的构造函数");
  }
  _registry[key] = &verifierType;
}

rt::Ref<IChecksumVerifier> ChecksumVerifyRegistry::GetVerifier(const std::string& type) {
  auto found = _registry.find(rt::ToLower(type));
  return found == _registry.end() ? nullptr : rt::Cast<IChecksumVerifier>(found->second->Make());
}

void ChecksumVerifyRegistry::Purge() { _registry.clear(); }

}  // namespace Kestrum::DownLoad::Default
