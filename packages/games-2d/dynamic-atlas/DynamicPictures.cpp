#include "games-2d/dynamic-atlas/DynamicPictures.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"

RT_CLASS(ks::Moudule::DynamicAtlas::DynamicImage, RT_BASES(rt::UIImage), RT_FIELD(atlasGroup), RT_METHOD(SetGroup),
         RT_OVERLOAD(SetImage, void (Self::*)()), RT_OVERLOAD(SetImage, void (Self::*)(const std::string&)),
         RT_METHOD(RemoveImage));
RT_CLASS(ks::Moudule::DynamicAtlas::DynamicSprite, RT_BASES(rt::Behaviour), RT_FIELD(atlasGroup), RT_METHOD(SetGroup),
         RT_OVERLOAD(SetImage, void (Self::*)()), RT_OVERLOAD(SetImage, void (Self::*)(const std::string&)),
         RT_METHOD(RemoveImage), RT_METHOD(OnChangeSprite));

namespace ks::Moudule::DynamicAtlas {
namespace {

using Atlas = ::ks::Moudule::DynamicAtlas::DynamicAtlas;

// A sprite of the page that stands in for another one.
rt::Ref<rt::Sprite> MakeSprite(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect, rt::Vector2 pivot,
                               const rt::Ref<rt::Sprite>& other) {
  return rt::New<rt::Sprite>(page, rect, pivot, other ? other->GetPixelsPerUnit() : 100,
                             other ? other->GetBorder() : rt::Vector4());
}

}  // namespace

void TextureSaving::SaveTextureToFile(const rt::Ref<rt::Texture2D>& texture, const std::string& fileName) {
  const rt::FileAddress folder(rt::AppFolders::GetStreamingAssets());
  const std::string path = rt::Path::CombineInside(rt::Path::Combine(folder.GetPath(), folder.GetEntry()), fileName);
  rt::WritePng(texture->ToImage(), path);
  rt::Log("Texture saved to: " + path);
}

void DynamicImage::OnCreated() {
  UIImage::OnCreated();
  if (!GetSprite()) return;
  SetGroup(atlasGroup);
  SetImage();
}

void DynamicImage::SetGroup(DynamicAtlasGroup group) {
  if (!m_Group) m_Group = group;
}

rt::Ref<Atlas> DynamicImage::GetAtlas() {
  SetGroup(atlasGroup);
  return DynamicAtlasMgr::GetS()->GetDynamicAtlas(*m_Group);
}

void DynamicImage::SetImage() {
  if (GetSprite() && GetSprite() == _placed) return;  // it shows a part of the atlas already
  m_DefaultSprite = GetSprite();
  const rt::Ref<rt::Texture2D> texture = m_DefaultSprite ? m_DefaultSprite->GetTexture() : nullptr;
  m_SpriteName = texture ? texture->GetName() : "";
  GetAtlas()->SetTexture(texture, {this, &DynamicImage::OnGetImageCallBack});
}

void DynamicImage::SetImage(const std::string& name) {
  if (!m_SpriteName.empty() && m_SpriteName == name) return;
  m_SpriteName = name;
  GetAtlas()->GetTeture(name, {this, &DynamicImage::OnGetImageCallBack});
}

void DynamicImage::RemoveImage(bool clearRange) {
  if (m_Group && !m_SpriteName.empty()) GetAtlas()->RemoveTexture(m_SpriteName, clearRange);
}

void DynamicImage::OnGetImageCallBack(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) {
  if (!page) return;
  _placed = MakeSprite(page, rect, {0.5f, 0.5f}, m_DefaultSprite);
  _placed->extrusion = 1;
  if (!m_DefaultSprite) m_DefaultSprite = _placed;
  SetSprite(_placed);
}

void DynamicSprite::OnCreated() {
  spriteRenderer = GetComponent<rt::SpriteRenderer>();
  m_DefaultSprite = spriteRenderer ? spriteRenderer->sprite : nullptr;
  if (!Atlas::SupportCopyTexture()) return;
  // The handler outlives the component, which goes before its scene.
  rt::SceneManager::SceneUnloaded.Add({this, &DynamicSprite::OnSceneUnloaded});
  if (!m_DefaultSprite) return;
  SetGroup(atlasGroup);
  SetImage();
}

void DynamicSprite::OnSceneUnloaded(const rt::Ref<rt::Scene>&) {
  DynamicAtlasMgr::GetS()->Dispose(atlasGroup);
  rt::SceneManager::SceneUnloaded.Remove({this, &DynamicSprite::OnSceneUnloaded});
}

void DynamicSprite::SetGroup(DynamicAtlasGroup group) {
  if (!m_Group) m_Group = group;
}

rt::Ref<Atlas> DynamicSprite::GetAtlas() {
  SetGroup(atlasGroup);
  return DynamicAtlasMgr::GetS()->GetDynamicAtlas(*m_Group);
}

void DynamicSprite::SetImage() {
  if (!m_DefaultSprite || m_DefaultSprite == newSprite) return;
  const rt::Ref<rt::Texture2D>& texture = m_DefaultSprite->GetTexture();
  if (texture->GetFormat() != DynamicAtlasConfig::kTextureFormat) {
    throw rt::InvalidOperationException(fmt::format(
        "{}: a texture copy can only copy memory of the same format. Source: {}, destination: {}", texture->GetName(),
        rt::EnumName(texture->GetFormat()), rt::EnumName(DynamicAtlasConfig::kTextureFormat)));
  }
  const rt::Vector2 pivot = m_DefaultSprite->GetPivot();
  po = {pivot.x / float(texture->GetWidth()), pivot.y / float(texture->GetHeight())};
  m_SpriteName = texture->GetName();
  GetAtlas()->SetTexture(texture, {this, &DynamicSprite::OnGetImageCallBack});
}

void DynamicSprite::SetImage(const std::string& name) {
  if (!m_SpriteName.empty() && m_SpriteName == name) return;
  m_SpriteName = name;
  GetAtlas()->GetTeture(name, {this, &DynamicSprite::OnGetImageCallBack});
}

void DynamicSprite::RemoveImage(bool clearRange) {
  if (m_Group && !m_SpriteName.empty()) GetAtlas()->RemoveTexture(m_SpriteName, clearRange);
}

void DynamicSprite::OnChangeSprite() {
  if (!Atlas::SupportCopyTexture() || !spriteRenderer) return;
  m_DefaultSprite = spriteRenderer->sprite;
  SetImage();
}

void DynamicSprite::OnGetImageCallBack(const rt::Ref<rt::Texture2D>& page, const rt::Rect& rect) {
  if (!page || !spriteRenderer) return;
  newSprite = MakeSprite(page, rect, m_DefaultSprite ? po : rt::Vector2{0.5f, 0.5f}, m_DefaultSprite);
  newSprite->meshType = rt::SpriteMeshType::FullRect;
  newSprite->SetName(m_SpriteName);
  if (!m_DefaultSprite) m_DefaultSprite = newSprite;
  spriteRenderer->sprite = newSprite;
}

}  // namespace ks::Moudule::DynamicAtlas
