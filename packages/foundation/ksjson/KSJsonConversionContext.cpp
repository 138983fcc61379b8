#include "foundation/ksjson/KSJsonConversionContext.h"

#include "foundation/ksjson/KSJsonOptions.h"

namespace Kestrum::Brio {

const KSJsonConversionContext::TypeCache& KSJsonConversionContext::GetTypeCache(const rt::Type& type) {
  if (_last && _last->type == &type) return *_last;
  for (const TypeCache& known : _types) {
    if (known.type == &type) return *(_last = &known);
  }

  TypeCache& cache = _types.emplace_back();
  cache.type = &type;
  cache.isAnonymous =
      type.GetName().find("__An") != std::string_view::npos && type.GetName().find("Type") != std::string_view::npos;
  auto collect = [&](rt::MemberKind kind) {
    for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
      for (const rt::Member& line : ancestor.type->GetOwnMembers()) {
        if (line.kind != kind || line.hidden ||
            (line.readOnly && !(cache.isAnonymous && kind == rt::MemberKind::Property)))
          continue;
        MemberInfo info{&line, ancestor.type, &line.GetType(), line.name};
        if (kind == rt::MemberKind::Property) {
          info.lowerName = info.name;
          info.lowerName[0] = static_cast<char>(std::tolower(static_cast<unsigned char>(info.lowerName[0])));
        }
        info.isIgnored = line.Find(KSJsonIgnore);
        info.ignoresCase = line.Find(KSJsonIgnoreCase);
        cache.members.push_back(std::move(info));
      }
    }
  };
  if (!cache.isAnonymous) collect(rt::MemberKind::Field);
  cache.fieldCount = cache.members.size();
  collect(rt::MemberKind::Property);
  return *(_last = &cache);
}

}  // namespace Kestrum::Brio
