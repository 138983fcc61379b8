#pragma once
#include "engine/lua/LuaEnvironment.h"
#include "engine/render/ImageEffect.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Framework::Luas {

// Hands the picture of the camera beside it to the function onRenderImage(table, source, destination) of a script's
// table.
class ScreenPostProcessingEffects : public rt::Behaviour, public rt::IImageEffect {
  RT_OBJECT(ScreenPostProcessingEffects)
  void Init(rt::Ref<rt::LuaTable> thisLuaScript);
  void OnRenderImage(const rt::Ref<rt::RenderTexture>& source, const rt::Ref<rt::RenderTexture>& destination) override;

 protected:
  void OnDestroyed() override {
    onRenderImage = nullptr;
    scriptEnv = nullptr;  // it may hold this component
  }

 private:
  using Picture = rt::Ref<rt::RenderTexture>;
  rt::Action<rt::Ref<rt::LuaTable>, Picture, Picture> onRenderImage;
  rt::Ref<rt::LuaTable> scriptEnv;
};

// Has the engine keep less of its textures in memory, from its first frame until its end.
class MipMapStreaming : public rt::Behaviour {
  RT_OBJECT(MipMapStreaming)
  int maxLevel = 2;
  int masterLevel = 2;

 protected:
  void OnStarted() override;
  void OnDestroyed() override;
};

}  // namespace Kestrum::Framework::Luas

namespace Kestrum::Framework::LuaDebug {

struct LuaValueInfo {
  RT_RECORD(LuaValueInfo)
  std::string name;
  std::string valueType;
  std::string valueStr;
  bool isValue = false;  // has a listing of its own
};

// Shows the debuggers of scripts what lies in a value of the engine.
class LuaDebugTool {
 public:
  RT_RECORD(LuaDebugTool)
  // Lists the items of an array or list, which must all be there, or the members of anything else. One that cannot be
  // read is "Null".
  static std::vector<LuaValueInfo> getUserDataInfo(rt::Box obj);
};

}  // namespace Kestrum::Framework::LuaDebug
