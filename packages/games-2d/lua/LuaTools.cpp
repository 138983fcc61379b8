#include "games-2d/lua/LuaTools.h"

#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/TextureTools.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/lua/LuaExport.h"
#include "engine/render/ImageEffect.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Framework {

RT_CLASS(LuaDebug::LuaValueInfo, RT_FIELD(name), RT_FIELD(valueType), RT_FIELD(valueStr), RT_FIELD(isValue));
RT_CLASS(LuaDebug::LuaDebugTool, RT_METHOD(getUserDataInfo));

static void Fill(const rt::Ref<rt::RenderTexture>& destination, const rt::Ref<rt::Texture>& source,
                 const rt::Ref<rt::Material>& material) {
  if (!source) throw rt::ArgumentNullException("source");
  const auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(source, destination, material);
  rt::GraphicsDevice::Get().Execute(*commands);
}

namespace Luas {

// Hands the picture of the camera beside it to the function onRenderImage(table, source, destination) of a script's
// table.
class ScreenPostProcessingEffects : public rt::Behaviour, public rt::IImageEffect {
  RT_OBJECT(ScreenPostProcessingEffects)
  using Picture = rt::Ref<rt::RenderTexture>;

  void Init(rt::Ref<rt::LuaTable> thisLuaScript) {
    if (!thisLuaScript) throw rt::ArgumentNullException("thisLuaScript");
    scriptEnv = thisLuaScript;
    onRenderImage = scriptEnv->Get<rt::Action<rt::Ref<rt::LuaTable>, Picture, Picture>>("onRenderImage");
  }

  void OnRenderImage(const Picture& source, const Picture& destination) override {
    Fill(destination, source, nullptr);  // what the script does not draw over stays
    const auto call = onRenderImage;
    if (call) call(scriptEnv, source, destination);
  }

 private:
  void OnDestroyed() override {
    onRenderImage = nullptr;
    scriptEnv = nullptr;  // it may hold this component
  }

  rt::Action<rt::Ref<rt::LuaTable>, Picture, Picture> onRenderImage;
  rt::Ref<rt::LuaTable> scriptEnv;
};
RT_CLASS(ScreenPostProcessingEffects, RT_BASES(rt::Behaviour, rt::IImageEffect), RT_METHOD(Init));

// Has the engine keep less of its textures in memory, from its first frame until its end.
class MipMapStreaming : public rt::Behaviour {
  RT_OBJECT(MipMapStreaming)
  int maxLevel = 2;
  int masterLevel = 2;

 private:
  void OnStarted() override {
    rt::TextureSettings& settings = rt::TextureSettings::Get();
    settings.streamsMipMaps = true;
    settings.maxLevelReduction = maxLevel;
    settings.masterTextureLimit = masterLevel;
  }

  void OnDestroyed() override { rt::TextureSettings::Get().masterTextureLimit = maxLevel; }
};
RT_CLASS(MipMapStreaming, RT_BASES(rt::Behaviour), RT_FIELD(maxLevel), RT_FIELD(masterLevel));

}  // namespace Luas
}  // namespace Kestrum::Framework

// Fills the texture from another one, in the way of the material, if any: how scripts rework a camera's picture.
RT_LUA(rt::RenderTexture, RT_EXTENSION(Blit, &Kestrum::Framework::Fill));
// Scripts add these two to objects.
RT_LUA(Kestrum::Framework::Luas::ScreenPostProcessingEffects);
RT_LUA(Kestrum::Framework::Luas::MipMapStreaming);
RT_LUA(Kestrum::Framework::LuaDebug::LuaValueInfo);
RT_LUA(Kestrum::Framework::LuaDebug::LuaDebugTool);

namespace Kestrum::Framework::LuaDebug {
namespace {

bool IsExpandable(const rt::Type& type) {
  return !type.IsNumber() && type.GetKind() != rt::Kind::Bool && type.GetKind() != rt::Kind::String &&
         type.GetKind() != rt::Kind::Enum;
}

LuaValueInfo Describe(std::string name, const rt::Box& value) {
  if (value.IsEmpty()) return {std::move(name), " ", "Null", false};
  const rt::Type& type = *value.GetType();
  return {std::move(name), std::string(type.GetFullName()), value.ToString(), IsExpandable(type)};
}

std::vector<LuaValueInfo> ListItems(const rt::Type& list, void* items) {
  std::vector<LuaValueInfo> result;
  const rt::ContainerOps& ops = list.GetContainer();
  for (size_t i = 0, count = ops.size(items); i < count; ++i) {
    const rt::Box item(ops.element(), ops.at(items, i));
    if (item.IsEmpty()) throw rt::NullReferenceException();
    const std::string name = "[" + std::to_string(i) + "]";
    // An array shows its items as texts.
    result.push_back(ops.fixedSize ? Describe(name, item.ToString()) : Describe(name, item));
    if (ops.fixedSize) result.back().isValue = false;
  }
  return result;
}

}  // namespace

std::vector<LuaValueInfo> LuaDebugTool::getUserDataInfo(rt::Box obj) {
  if (obj.IsEmpty()) throw rt::ArgumentNullException("obj");
  const rt::Type& type = *obj.GetType();
  if (type.GetKind() == rt::Kind::List) return ListItems(type, obj.GetData());

  std::vector<LuaValueInfo> result;
  void* self = obj.GetObject() ? rt::Type::Cast(obj.GetObject(), type) : obj.GetData();
  auto list = [&](bool isProperty) {
    for (const rt::Type::Ancestor& ancestor : type.GetAncestors()) {
      for (const rt::Member& member : ancestor.type->GetOwnMembers()) {
        const bool isField = member.kind == rt::MemberKind::Field || member.kind == rt::MemberKind::StaticField;
        if (member.hidden || (isProperty ? member.kind != rt::MemberKind::Property : !isField)) continue;
        rt::Box value;
        try {
          value = member.Get(type.Adjust(self, *ancestor.type));
        } catch (const rt::Exception&) {
          // It shows as none.
        }
        result.push_back(Describe(member.name, value));
      }
    }
  };
  list(true);
  list(false);
  return result;
}

}  // namespace Kestrum::Framework::LuaDebug
