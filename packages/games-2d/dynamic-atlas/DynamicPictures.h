#pragma once
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/UIImage.h"
#include "games-2d/dynamic-atlas/DynamicAtlas.h"

namespace rt {
class Scene;
}

namespace ks::Moudule::DynamicAtlas {

// What both components below save textures with: as PNG files below the app's streaming files, which must be
// a folder.
struct TextureSaving {
  static void SaveTextureToFile(const rt::Ref<rt::Texture2D>& texture, const std::string& fileName);
};

// An image that shows its sprite out of the atlas of its group. Whatever the atlas refuses stays as it is.
class DynamicImage : public rt::UIImage, public TextureSaving {
  RT_OBJECT(DynamicImage)
  DynamicAtlasGroup atlasGroup = DynamicAtlasGroup::Size_1024;

  // Chooses the group once and for all.
  void SetGroup(DynamicAtlasGroup group);
  // Moves the present sprite's whole texture into the atlas.
  void SetImage();
  // Shows a texture of the app's resources.
  void SetImage(const std::string& name);
  // Tells the atlas that the picture is no longer needed here.
  void RemoveImage(bool clearRange);

 protected:
  void OnCreated() override;

 private:
  rt::Ref<::ks::Moudule::DynamicAtlas::DynamicAtlas> GetAtlas();
  void OnGetImageCallBack(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect);

  std::optional<DynamicAtlasGroup> m_Group;
  rt::Ref<rt::Sprite> m_DefaultSprite, _placed;
  std::string m_SpriteName;
};

// Does the same for the sprite renderer on its object, where the device can copy between textures. When any scene is
// unloaded, the atlas of its group goes with all pages.
class DynamicSprite : public rt::Behaviour, public TextureSaving {
  RT_OBJECT(DynamicSprite)
  DynamicAtlasGroup atlasGroup = DynamicAtlasGroup::Size_2048;
  rt::Ref<rt::Sprite> newSprite;  // the last that was made

  void SetGroup(DynamicAtlasGroup group);
  // Throws for a texture of another format than the pages.
  void SetImage();
  void SetImage(const std::string& name);
  void RemoveImage(bool clearRange);
  // The renderer has got another sprite.
  void OnChangeSprite();

 protected:
  void OnCreated() override;

 private:
  rt::Ref<::ks::Moudule::DynamicAtlas::DynamicAtlas> GetAtlas();
  void OnGetImageCallBack(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect);
  void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);

  std::optional<DynamicAtlasGroup> m_Group;
  rt::Ref<rt::SpriteRenderer> spriteRenderer;
  rt::Ref<rt::Sprite> m_DefaultSprite;
  std::string m_SpriteName;
  rt::Vector2 po;  // the default sprite's pivot as a share of its texture
};

}  // namespace ks::Moudule::DynamicAtlas
