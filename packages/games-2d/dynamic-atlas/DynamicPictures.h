#pragma once
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/UIImage.h"
#include "games-2d/dynamic-atlas/DynamicAtlas.h"

namespace rt {
class Scene;
}

namespace ks::Moudule::DynamicAtlas {

// What both components below share: the picture that they have in the atlas of their group. The atlas goes, with all
// pages, when a scene is unloaded and no picture of the group is left.
class AtlasPicture {
 public:
  // Saves a PNG file below the app's streaming files, which must be a folder.
  static void SaveTextureToFile(const rt::Ref<rt::Texture2D>& texture, const std::string& fileName);

  // Chooses the group once and for all.
  void SetGroup(DynamicAtlasGroup group);
  // Shows a texture of the app's resources.
  void SetImage(const std::string& name);
  // Tells the atlas that the picture is no longer needed here.
  void RemoveImage(bool clearRange);

  DynamicAtlasGroup atlasGroup;

 protected:
  explicit AtlasPicture(DynamicAtlasGroup group) : atlasGroup(group) {}
  ~AtlasPicture() = default;
  // Moves the whole texture of the sprite into the atlas, and shows the sprite's part of it.
  void Place(rt::Ref<rt::Sprite> sprite);
  // Gets the sprite of the atlas that stands in for the present one.
  virtual void Show(const rt::Ref<rt::Sprite>& sprite) = 0;

  rt::Ref<rt::Sprite> m_DefaultSprite;
  std::string m_SpriteName;

 private:
  rt::Ref<::ks::Moudule::DynamicAtlas::DynamicAtlas> GetAtlas();
  void Answer(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect);
  static void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);

  std::optional<DynamicAtlasGroup> m_Group;
};

// An image that shows its sprite out of the atlas of its group. Whatever the atlas refuses stays as it is.
class DynamicImage : public rt::UIImage, public AtlasPicture {
  RT_OBJECT(DynamicImage)
  DynamicImage() : AtlasPicture(DynamicAtlasGroup::Size_1024) {}

  // Moves the present sprite's texture into the atlas.
  void SetImage();
  using AtlasPicture::SetImage;

 protected:
  void OnCreated() override;
  void Show(const rt::Ref<rt::Sprite>& sprite) override;

 private:
  rt::Ref<rt::Sprite> _placed;
};

// Does the same for the sprite renderer on its object, where the device can copy between textures.
class DynamicSprite : public rt::Behaviour, public AtlasPicture {
  RT_OBJECT(DynamicSprite)
  DynamicSprite() : AtlasPicture(DynamicAtlasGroup::Size_2048) {}
  rt::Ref<rt::Sprite> newSprite;  // the last that was made

  // Throws for a texture of another format than the pages.
  void SetImage();
  using AtlasPicture::SetImage;
  // The renderer has got another sprite.
  void OnChangeSprite();

 protected:
  void OnCreated() override;
  void Show(const rt::Ref<rt::Sprite>& sprite) override;

 private:
  rt::Ref<rt::SpriteRenderer> spriteRenderer;
};

}  // namespace ks::Moudule::DynamicAtlas
