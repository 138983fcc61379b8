#pragma once
#include <deque>
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::Brio {

// What one conversion or one write has learnt of the types it met, so that each is looked through once.
class KSJsonConversionContext {
 public:
  struct MemberInfo {
    const rt::Member* member;
    const rt::Type* owner;  // the class that declares it
    const rt::Type* type;
    std::string_view name;
    std::string lowerName;   // a property's name with its first letter in lower case
    bool isIgnored = false;  // marks on the member
    bool ignoresCase = false;
  };
  struct TypeCache {
    const rt::Type* type;
    // The public instance fields, then the public instance properties that can be read and written.
    std::vector<MemberInfo> members;
    size_t fieldCount = 0;
    // A record type without a name of its own: all its readable properties count, and no rule leaves one out.
    bool isAnonymous = false;
  };
  const TypeCache& GetTypeCache(const rt::Type& type);

 private:
  std::deque<TypeCache> _types;
  const TypeCache* _last = nullptr;
};

}  // namespace Kestrum::Brio
