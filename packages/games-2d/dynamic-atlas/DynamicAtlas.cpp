#include "games-2d/dynamic-atlas/DynamicAtlas.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/GraphicsDevice.h"

namespace ks::Moudule::DynamicAtlas {

RT_CLASS(DynamicAtlas);
RT_CLASS(DynamicAtlasMgr);

struct AtlasReset {
  static void Run() { DynamicAtlasMgr::_instance = nullptr; }
};
// Textures are known by their names, and the next game has others of the same names.
static const rt::StateReset reset(&AtlasReset::Run);

namespace {

// Appends the largest parts of the area that are clear of the taken place.
void Divide(const IntegerRectangle& area, const IntegerRectangle& taken, std::vector<IntegerRectangle>& parts) {
  auto add = [&](const IntegerRectangle& part) {
    if (part.width >= 1 && part.height >= 1) parts.push_back(part);
  };
  add({taken.GetRight(), area.y, area.GetRight() - taken.GetRight(), area.height});
  add({area.x, area.y, taken.x - area.x, area.height});
  add({area.x, taken.GetTop(), area.width, area.GetTop() - taken.GetTop()});
  add({area.x, area.y, area.width, taken.y - area.y});
}

// Takes an item out and puts the last one in its place.
void TakeOut(std::vector<IntegerRectangle>& list, size_t index) {
  list[index] = list.back();
  list.pop_back();
}

// Leaves out what lies inside another one; of equal ones, one stays.
void DropInner(std::vector<IntegerRectangle>& list) {
  for (size_t i = list.size(); i-- > 0;) {
    for (size_t j = 0; j < list.size(); ++j) {
      if (j == i || !list[i].IsInside(list[j])) continue;
      TakeOut(list, i);
      break;
    }
  }
}

}  // namespace

bool IntegerRectangle::IsInside(const IntegerRectangle& other) const {
  return x >= other.x && y >= other.y && GetRight() <= other.GetRight() && GetTop() <= other.GetTop();
}

std::string IntegerRectangle::ToString() const {
  return fmt::format("x{}_y:{}_width:{}_height{}_top:{}_right{}", x, y, width, height, GetTop(), GetRight());
}

DynamicAtlasPage::DynamicAtlasPage(int index, int width, int height)
    : m_Index(index),
      m_Width(width),
      m_Height(height),
      m_Texture(rt::New<rt::Texture2D>(width, height, DynamicAtlasConfig::kTextureFormat)),
      m_FreeAreasList{{0, 0, width, height}} {
  m_Texture->SetWrapMode(rt::WrapMode::Clamp);
  m_Texture->SetName(fmt::format("DynamicAtlas-{}*{}-{}", width, height, index));
}

int DynamicAtlasPage::GetFreeAreaIndex(int width, int height, int padding) const {
  if (width > m_Width || height > m_Height) {
    rt::LogError("To Large Texture for atlas");
    return -1;
  }
  int best = -1, bestX = m_Width + 1;
  for (int i = int(m_FreeAreasList.size()); i-- > 0;) {
    const IntegerRectangle& area = m_FreeAreasList[size_t(i)];
    if (area.x >= bestX) continue;
    // At the page's edges no padding is needed.
    const int w = width + (area.GetRight() == m_Width ? 0 : padding);
    const int h = height + (area.GetTop() == m_Height ? 0 : padding);
    if (area.width < w || area.height < h) continue;
    if (area.width == w && area.width <= area.height && area.x + w < m_Width) return i;
    if (area.height == h && area.height <= area.width) return i;
    best = i;
    bestX = area.x;
  }
  return best;
}

void DynamicAtlasPage::Occupy(const IntegerRectangle& place, int padding) {
  const IntegerRectangle taken{place.x, place.y, place.width + padding, place.height + padding};
  std::vector<IntegerRectangle> parts;
  for (size_t i = m_FreeAreasList.size(); i-- > 0;) {
    const IntegerRectangle area = m_FreeAreasList[i];
    const bool isMet =
        area.x <= taken.GetRight() && taken.x < area.GetRight() && area.y <= taken.GetTop() && taken.y < area.GetTop();
    if (!isMet) continue;
    Divide(area, taken, parts);
    TakeOut(m_FreeAreasList, i);
  }
  DropInner(parts);
  m_FreeAreasList.insert(m_FreeAreasList.end(), parts.rbegin(), parts.rend());
}

void DynamicAtlasPage::AddTexture(int posX, int posY, const rt::Ref<rt::Texture2D>& srcTex) {
  auto commands = rt::New<rt::CommandBuffer>();
  // Its edges are there once more around it: between tiles, what is transparent would shine through.
  struct Strip {
    int from, size, to;
  };
  const int width = srcTex->GetWidth(), height = srcTex->GetHeight();
  const Strip columns[] = {{0, 1, posX - 1}, {0, width, posX}, {width - 1, 1, posX + width}};
  const Strip rows[] = {{0, 1, posY - 1}, {0, height, posY}, {height - 1, 1, posY + height}};
  for (const Strip& row : rows) {
    for (const Strip& column : columns) {
      if (row.to < 0 || row.to + row.size > m_Height || column.to < 0 || column.to + column.size > m_Width) continue;
      commands->CopyTexture(srcTex, {column.from, row.from, column.size, row.size}, m_Texture, {column.to, row.to});
    }
  }
  rt::GraphicsDevice::Get().Execute(*commands);
}

void DynamicAtlasPage::RemoveTexture(const rt::Rect& rect) {
  const rt::RectInt area{int(rect.x), int(rect.y), int(rect.width), int(rect.height)};
  m_Texture->SetPixels(area, std::vector<rt::Color32>(size_t(area.width) * size_t(area.height)));
}

void DynamicAtlasPage::Dispose() {
  m_FreeAreasList.clear();
  m_Texture->DestroyImmediate();
}

bool DynamicAtlas::SupportCopyTexture() { return rt::GraphicsCapabilities::Get().hasTextureCopies; }

const SaveTextureData* DynamicAtlas::Find(const std::string& name) const {
  const auto found = m_UsingTexture.find(name);
  return found == m_UsingTexture.end() ? nullptr : &found->second;
}

static void AnswerFailure(const OnCallBackTexRect& callback) {
  if (callback) callback(nullptr, {});
}

void DynamicAtlas::SetTexture(const rt::Ref<rt::Texture>& texture, const OnCallBackTexRect& callBack) {
  if (!texture) {
    rt::Log("Texture is Null");
    return AnswerFailure(callBack);
  }
  if (texture->GetWidth() > m_Width || texture->GetHeight() > m_Height) {
    rt::Log("Texture is too big");
    return AnswerFailure(callBack);
  }
  const SaveTextureData* placed = Find(texture->GetName());
  const rt::Ref<rt::Texture> source = placed ? placed->source.Lock() : nullptr;
  if (source && source != texture) return AnswerFailure(callBack);
  if (!AnswerIfPlaced(texture->GetName(), callBack)) Place(rt::Box(texture).Get<rt::Ref<rt::Texture2D>>(), callBack);
}

void DynamicAtlas::GetTeture(const std::string& name, const OnCallBackTexRect& callback) {
  if (AnswerIfPlaced(name, callback)) return;
  if (const auto texture = rt::Resources::Load<rt::Texture2D>(name)) return SetTexture(texture, callback);
  rt::LogError("Failed To load Texture:" + name);
  AnswerFailure(callback);
}

bool DynamicAtlas::AnswerIfPlaced(const std::string& name, const OnCallBackTexRect& callback) {
  const auto found = m_UsingTexture.find(name);
  if (found == m_UsingTexture.end()) return false;
  if (!callback) return true;
  ++found->second.referenceCount;
  const SaveTextureData place = found->second;
  const rt::Ref<rt::Texture2D> page = m_PageList[size_t(place.texIndex)].GetTexture();
  callback(page, place.rect);
  return true;
}

void DynamicAtlas::Place(const rt::Ref<rt::Texture2D>& texture, const OnCallBackTexRect& callback) {
  // The device would leave the place empty.
  if (texture->GetFormat() != DynamicAtlasConfig::kTextureFormat) {
    rt::LogError(rt::Format("The texture {0} cannot be copied into an atlas: it is {1}, not {2}", texture->GetName(),
                            texture->GetFormat(), DynamicAtlasConfig::kTextureFormat));
    return AnswerFailure(callback);
  }
  int page = 0;
  const IntegerRectangle area = InsertArea(texture->GetWidth(), texture->GetHeight(), page);
  m_PageList[size_t(page)].AddTexture(area.x, area.y, texture);
  m_UsingTexture[texture->GetName()] = {page, 1, area.GetRect(), rt::Ref<rt::Texture>(texture)};
  const rt::Ref<rt::Texture2D> target = m_PageList[size_t(page)].GetTexture();
  if (callback) callback(target, area.GetRect());
}

IntegerRectangle DynamicAtlas::InsertArea(int width, int height, int& page) {
  int index = -1;
  for (page = 0; page < std::ssize(m_PageList); ++page) {
    index = m_PageList[size_t(page)].GetFreeAreaIndex(width, height, kPadding);
    if (index >= 0) break;
  }
  if (index < 0) {
    rt::Log(rt::Format("width:{0}, height:{1}", width, height));
    rt::Log("No Free Area----Create New Page");
    CreateNewPage();
    index = 0;
  }
  DynamicAtlasPage& target = m_PageList[size_t(page)];
  const IntegerRectangle& free = target.GetFreeAreasList()[size_t(index)];
  const IntegerRectangle area{free.x, free.y, width, height};
  target.Occupy(area, kPadding);
  return area;
}

std::optional<std::string> DynamicAtlas::Join(const rt::Ref<rt::Texture2D>& page, const rt::Rect& part) {
  const auto found = std::ranges::find(m_PageList, page, &DynamicAtlasPage::GetTexture);
  if (found == m_PageList.end()) return {};
  for (auto& [name, place] : m_UsingTexture) {
    if (place.texIndex != found->GetIndex() || !place.rect.Overlaps(part)) continue;
    ++place.referenceCount;
    return name;
  }
  return "";
}

void DynamicAtlas::RemoveTexture(const std::string& name, bool clearRange) {
  const auto found = m_UsingTexture.find(name);
  if (found == m_UsingTexture.end() || --found->second.referenceCount > 0) return;
  if (clearRange) {
    rt::Log("Remove Texture:" + name);
    m_PageList[size_t(found->second.texIndex)].RemoveTexture(found->second.rect);
  }
  m_UsingTexture.erase(found);
}

void DynamicAtlas::Clear() {
  for (DynamicAtlasPage& page : m_PageList) page.Dispose();
  m_PageList.clear();
  m_UsingTexture.clear();
}

rt::Ref<DynamicAtlas> DynamicAtlasMgr::GetDynamicAtlas(DynamicAtlasGroup group) {
  rt::Ref<DynamicAtlas>& atlas = m_DynamicAtlasMap[group];
  if (!atlas) atlas = rt::New<DynamicAtlas>(group);
  return atlas;
}

void DynamicAtlasMgr::Dispose(DynamicAtlasGroup group) {
  const auto found = m_DynamicAtlasMap.find(group);
  if (found == m_DynamicAtlasMap.end()) return;
  found->second->Clear();
  m_DynamicAtlasMap.erase(found);
}

}  // namespace ks::Moudule::DynamicAtlas
