#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"
#include "engine/graphics/Texture2D.h"

// Gathers the textures of many pictures in few large ones, the pages, while a game runs. DynamicImage and DynamicSprite
// do so for canvases and scenes.
namespace ks::Moudule::DynamicAtlas {

// Each group has an atlas of its own. The value is the edge of its pages in pixels.
enum class DynamicAtlasGroup : int32_t { Size_256 = 256, Size_512 = 512, Size_1024 = 1024, Size_2048 = 2048 };
RT_ENUM(DynamicAtlasGroup, Size_256, Size_512, Size_1024, Size_2048)

struct DynamicAtlasConfig {
  // Of the pages, and of the textures that can be copied into them.
  static constexpr rt::TextureFormat kTextureFormat = rt::TextureFormat::RGBA8;
};

// The one instance of a class, made on first use.
template <class T>
class Singleton : public rt::Object {
 public:
  static const rt::Ref<T>& GetS() {
    if (!_instance) _instance = rt::New<T>();
    return _instance;
  }

 protected:
  static inline rt::Ref<T> _instance;
};

// Takes the last item away and returns it; a default one when the list is empty.
struct ListExtension {
  template <class T>
  static T Pop(std::vector<T>& list) {
    if (list.empty()) return T();
    T last = std::move(list.back());
    list.pop_back();
    return last;
  }
};

// Whole pixels of a page, from its lower left corner.
class IntegerRectangle {
 public:
  int x = 0, y = 0, width = 0, height = 0;
  int GetRight() const { return x + width; }
  int GetTop() const { return y + height; }
  int GetSize() const { return width * height; }
  rt::Rect GetRect() const { return {float(x), float(y), float(width), float(height)}; }
  // Tells whether no part of it lies outside the other one.
  bool IsInside(const IntegerRectangle& other) const;
  std::string ToString() const;
  bool operator==(const IntegerRectangle&) const = default;
};

// Where a texture lies, and how many have asked for it.
class SaveTextureData {
 public:
  int texIndex = -1;  // of the page
  int referenceCount = 0;
  rt::Rect rect;
  rt::WeakRef<rt::Texture> source;
};

// Gets the page and the texture's place there; no page and an empty place when there is none.
using OnCallBackTexRect = rt::Action<const rt::Ref<rt::Texture2D>&, const rt::Rect&>;

class DynamicAtlasPage {
 public:
  DynamicAtlasPage(int index, int width, int height);

  int GetIndex() const { return m_Index; }
  const rt::Ref<rt::Texture2D>& GetTexture() const { return m_Texture; }
  // The largest free rectangles; they overlap.
  const std::vector<IntegerRectangle>& GetFreeAreasList() const { return m_FreeAreasList; }
  void AddFreeArea(const IntegerRectangle& area) { m_FreeAreasList.push_back(area); }
  // Returns the leftmost free area that holds the size, with the padding to the right and above where the page goes on;
  // -1 for none.
  int GetFreeAreaIndex(int width, int height, int padding) const;
  // Takes the place out of the free areas, and the padding too.
  void Occupy(const IntegerRectangle& place, int padding);

  // Copies the texture to the place on the graphics device.
  void AddTexture(int posX, int posY, const rt::Ref<rt::Texture2D>& srcTex);
  // Makes the rectangle transparent. It does not become free.
  void RemoveTexture(const rt::Rect& rect);
  void Dispose();

 private:
  int m_Index;
  int m_Width, m_Height;
  rt::Ref<rt::Texture2D> m_Texture;
  std::vector<IntegerRectangle> m_FreeAreasList;
};

// The pages of one group. A texture is known by its bare name, which scripts use too. While it lives, another one of
// that name is refused.
class DynamicAtlas : public rt::Object {
  RT_OBJECT(DynamicAtlas)
  explicit DynamicAtlas(DynamicAtlasGroup group) : m_Width(int(group)), m_Height(int(group)) { CreateNewPage(); }

  // Places the texture, unless it has a place, and answers at once.
  void SetTexture(const rt::Ref<rt::Texture>& texture, const OnCallBackTexRect& callBack);
  // Does the same for a texture of the app's resources, which is loaded when it has no place.
  void GetTeture(const std::string& name, const OnCallBackTexRect& callback);
  // Counts one user more of what lies in that part of a page, and returns its texture's name, which is empty once that
  // is forgotten. None for a texture that is no page of this atlas.
  std::optional<std::string> Join(const rt::Ref<rt::Texture2D>& page, const rt::Rect& part);
  // Counts one user less. After the last one the name is forgotten, and with `clearRange` the place made transparent.
  // The place itself stays used.
  void RemoveTexture(const std::string& name, bool clearRange);
  // Destroys all pages. Afterwards the atlas begins anew.
  void Clear();
  // Whether the device can copy between textures.
  static bool SupportCopyTexture();

  const std::vector<DynamicAtlasPage>& GetPageList() const { return m_PageList; }
  const SaveTextureData* Find(const std::string& name) const;

 private:
  static constexpr int kPadding = 4;
  bool AnswerIfPlaced(const std::string& name, const OnCallBackTexRect& callback);
  void Place(const rt::Ref<rt::Texture2D>& texture, const OnCallBackTexRect& callback);
  IntegerRectangle InsertArea(int width, int height, int& page);
  void CreateNewPage() { m_PageList.emplace_back(int(m_PageList.size()), m_Width, m_Height); }

  const int m_Width, m_Height;
  std::vector<DynamicAtlasPage> m_PageList;
  std::unordered_map<std::string, SaveTextureData> m_UsingTexture;
};

class DynamicAtlasMgr : public Singleton<DynamicAtlasMgr> {
  RT_OBJECT(DynamicAtlasMgr)
  // Returns the group's atlas, which is made on first use.
  rt::Ref<DynamicAtlas> GetDynamicAtlas(DynamicAtlasGroup group);
  // Clears the group's atlas for all its users, and forgets it.
  void Dispose(DynamicAtlasGroup group);

 private:
  friend struct AtlasReset;
  std::map<DynamicAtlasGroup, rt::Ref<DynamicAtlas>> m_DynamicAtlasMap;
};

}  // namespace ks::Moudule::DynamicAtlas
