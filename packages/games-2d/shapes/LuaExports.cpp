// What games' scripts see of this package.
#include "engine/lua/LuaExport.h"
#include "games-2d/shapes/MeshSprite.h"
#include "games-2d/shapes/ScreenEffects.h"
#include "games-2d/shapes/Slicer2D.h"

using Kestrum::Modules::External::Polygon;
using Number = std::optional<float>;

RT_LUA_ENUM(Kestrum::Modules::MeshSprite::MeshSpriteType);
RT_LUA(Kestrum::Modules::MeshSprite, RT_METHOD(GetMesh), RT_METHOD(GetMaterial), RT_METHOD(SetTexture),
       RT_METHOD(UpdateMeshData),
       RT_CALL(SetMeshData, std::vector<rt::Vector3>, std::vector<rt::Vector2>, std::vector<int>),
       RT_CALL(SetMeshData, int, int), RT_CALL(SetMeshData, int, int, Number),
       RT_CALL(SetMeshData, int, int, Number, Number), RT_CALL(SetMeshData, int, int, Number, Number, rt::Vector2),
       RT_METHOD(SetVertices), RT_METHOD(SetUVs), RT_METHOD(SetTriangles), RT_METHOD(GetVertices), RT_METHOD(GetUVs),
       RT_METHOD(GetTriangles), RT_METHOD(SetSize), RT_METHOD(SetAnchor));

RT_LUA(Kestrum::Modules::Effect::EffectRipple, RT_METHOD(SetTexture), RT_METHOD(SetAnchor),
       RT_METHOD(SetRippleStrength), RT_CALL(DoTouch, rt::Vector2), RT_CALL(DoTouch, rt::Vector2, float),
       RT_CALL(DoTouch, rt::Vector2, float, float), RT_CALL(DoTouch), RT_CALL(DoTouch, float),
       RT_CALL(DoTouch, float, float));
RT_LUA(Kestrum::Modules::Effect::DrawTexture, RT_METHOD(Draw), RT_METHOD(Clear), RT_METHOD(SetAnchor),
       RT_METHOD(GetRenderTexture), RT_METHOD(Release));

RT_LUA(Kestrum::Modules::External::Slice2D::SliceManager, RT_CALL(Slice, Polygon, int),
       RT_CALL(Slice, Polygon, std::string), RT_METHOD(ClearSlicer));
RT_LUA(Kestrum::Modules::External::Slice2D::Slicer2D, RT_CALL(Slice, Polygon));
