#include "games-2d/dynamic-atlas/DynamicPictures.h"

#include <set>

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"

namespace ks::Moudule::DynamicAtlas {

RT_CLASS(DynamicImage, RT_BASES(rt::UIImage), RT_FIELD(atlasGroup), RT_METHOD(SetGroup), RT_CALL(SetImage),
         RT_CALL(SetImage, std::string), RT_METHOD(RemoveImage));
RT_CLASS(DynamicSprite, RT_BASES(rt::Behaviour), RT_FIELD(atlasGroup), RT_METHOD(SetGroup), RT_CALL(SetImage),
         RT_CALL(SetImage, std::string), RT_METHOD(RemoveImage), RT_METHOD(OnChangeSprite));

using Atlas = ::ks::Moudule::DynamicAtlas::DynamicAtlas;

void AtlasPicture::SaveTextureToFile(const rt::Ref<rt::Texture2D>& texture, const std::string& fileName) {
  const rt::FileAddress folder(rt::AppFolders::GetStreamingAssets());
  const std::string path = rt::Path::CombineInside(rt::Path::Combine(folder.GetPath(), folder.GetEntry()), fileName);
  rt::WritePng(texture->ToImage(), path);
  rt::Log("Texture saved to: " + path);
}

void AtlasPicture::SetGroup(DynamicAtlasGroup group) {
  if (m_Group) return;
  m_Group = group;
  rt::SceneManager::SceneUnloaded.Remove(&AtlasPicture::OnSceneUnloaded);
  rt::SceneManager::SceneUnloaded.Add(&AtlasPicture::OnSceneUnloaded);
}

// The next scene may have other textures of the same names.
void AtlasPicture::OnSceneUnloaded(const rt::Ref<rt::Scene>&) {
  std::set<std::optional<DynamicAtlasGroup>> used;
  for (const auto& image : rt::SceneManager::FindComponents<DynamicImage>(true)) used.insert(image->m_Group);
  for (const auto& sprite : rt::SceneManager::FindComponents<DynamicSprite>(true)) used.insert(sprite->m_Group);
  using enum DynamicAtlasGroup;
  for (DynamicAtlasGroup group : {Size_256, Size_512, Size_1024, Size_2048})
    if (!used.contains(group)) DynamicAtlasMgr::GetS()->Dispose(group);
  if (used.empty()) rt::SceneManager::SceneUnloaded.Remove(&AtlasPicture::OnSceneUnloaded);
}

rt::Ref<Atlas> AtlasPicture::GetAtlas() {
  SetGroup(atlasGroup);
  return DynamicAtlasMgr::GetS()->GetDynamicAtlas(*m_Group);
}

void AtlasPicture::SetImage(const std::string& name) {
  if (!m_SpriteName.empty() && m_SpriteName == name) return;
  m_SpriteName = name;
  GetAtlas()->GetTeture(name, [this](const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) { Answer(page, rect); });
}

void AtlasPicture::RemoveImage(bool clearRange) {
  // Only once, and whoever shows the same picture later asks for it anew.
  const std::string name = std::exchange(m_SpriteName, "");
  if (m_Group && !name.empty()) GetAtlas()->RemoveTexture(name, clearRange);
}

void AtlasPicture::Place(rt::Ref<rt::Sprite> sprite) {
  m_DefaultSprite = sprite;
  const rt::Ref<rt::Texture2D> texture = sprite ? sprite->GetTexture() : nullptr;
  // The copy of a picture comes with a part of the atlas.
  if (const auto name = texture ? GetAtlas()->Join(texture, sprite->GetRect()) : std::nullopt) {
    m_SpriteName = *name;
    return Show(sprite);
  }
  m_SpriteName = texture ? texture->GetName() : "";
  GetAtlas()->SetTexture(texture, [&](const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) {
    // Another texture of that name may lie there, of another size.
    if (!page || rect.width != float(texture->GetWidth()) || rect.height != float(texture->GetHeight()))
      return Answer(page, rect);
    const rt::Rect part = sprite->GetRect();
    Answer(page, {rect.x + part.x, rect.y + part.y, part.width, part.height});
  });
}

void AtlasPicture::Answer(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) {
  if (!page) return m_SpriteName.clear();  // the atlas may have another one of that name
  rt::Ref<rt::Sprite> sprite;
  if (const rt::Ref<rt::Sprite>& old = m_DefaultSprite) {
    const rt::Vector2 pivot{old->GetPivot().x / old->GetRect().width, old->GetPivot().y / old->GetRect().height};
    sprite = rt::New<rt::Sprite>(page, rect, pivot, old->GetPixelsPerUnit(), old->GetBorder());
  } else {
    sprite = m_DefaultSprite = rt::New<rt::Sprite>(page, rect, rt::Vector2{0.5f, 0.5f});
  }
  Show(sprite);
}

void DynamicImage::OnCreated() {
  UIImage::OnCreated();
  if (GetSprite()) SetImage();
}

void DynamicImage::SetImage() {
  const bool isPlaced = GetSprite() && GetSprite() == _placed;
  if (isPlaced && !m_SpriteName.empty()) return;  // it shows a part of the atlas already
  Place(isPlaced ? m_DefaultSprite : GetSprite());
}

void DynamicImage::Show(const rt::Ref<rt::Sprite>& sprite) {
  _placed = sprite;
  _placed->extrusion = 1;
  SetSprite(_placed);
}

void DynamicSprite::OnCreated() {
  spriteRenderer = GetComponent<rt::SpriteRenderer>();
  m_DefaultSprite = spriteRenderer ? spriteRenderer->sprite : nullptr;
  if (Atlas::SupportCopyTexture()) SetImage();
}

void DynamicSprite::SetImage() {
  if (!m_DefaultSprite || m_DefaultSprite == newSprite) return;
  const rt::Ref<rt::Texture2D>& texture = m_DefaultSprite->GetTexture();
  if (texture->GetFormat() != DynamicAtlasConfig::kTextureFormat) {
    throw rt::InvalidOperationException(fmt::format(
        "{}: a texture copy can only copy memory of the same format. Source: {}, destination: {}", texture->GetName(),
        rt::EnumName(texture->GetFormat()), rt::EnumName(DynamicAtlasConfig::kTextureFormat)));
  }
  Place(m_DefaultSprite);
}

void DynamicSprite::OnChangeSprite() {
  if (!Atlas::SupportCopyTexture() || !spriteRenderer) return;
  m_DefaultSprite = spriteRenderer->sprite;
  SetImage();
}

void DynamicSprite::Show(const rt::Ref<rt::Sprite>& sprite) {
  if (!spriteRenderer) return;
  newSprite = sprite;
  newSprite->meshType = rt::SpriteMeshType::FullRect;
  newSprite->SetName(m_SpriteName);
  spriteRenderer->sprite = newSprite;
}

}  // namespace ks::Moudule::DynamicAtlas
