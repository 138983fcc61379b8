#include "services-2d/luabundle/LuaAssetMap.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/text/Json.h"

namespace Tovu::LuaBundle {

RT_CLASS(LuaAssetMapV100, RT_FIELD(Version), RT_FIELD(IsEncode), RT_FIELD(IsCacheLua), RT_FIELD(LuaPaths));
RT_CLASS(LuaAssetMap, RT_FIELD(m_version), RT_FIELD(m_isEncoded), RT_FIELD(m_isLuaBin), RT_FIELD(m_luaLoadType),
         RT_FIELD(m_wolrdLevel), RT_FIELD(m_worldLevel), RT_FIELD(m_luaPaths));

LuaAssetMap LuaAssetMap::Parse(std::string_view text) {
  auto map = rt::FromJson<LuaAssetMap>(text);
  if (!map.m_luaPaths.empty()) return map;
  const auto old = rt::FromJson<LuaAssetMapV100>(text);
  map.m_version = old.Version;
  map.m_isEncoded = old.IsEncode;
  map.m_isLuaBin = old.IsCacheLua;
  for (const std::string& path : old.LuaPaths) map.m_luaPaths.push_back(rt::Replace(path, ".bytes", ""));
  return map;
}

void LuaAssetMap::AddLuaPath(const std::string& path) {
  if (std::ranges::count(m_luaPaths, path) == 0) m_luaPaths.push_back(path);
}

}  // namespace Tovu::LuaBundle
