#pragma once
#include <variant>
#include <vector>

#include "engine/graphics/GraphicsBuffer.h"
#include "engine/graphics/TargetId.h"
#include "engine/math/Color.h"
#include "engine/math/Matrix.h"

namespace rt {

// Which part of a render texture is sampled.
enum class TextureElement : uint8_t { Color, Depth };

struct TextureValue {
  TargetId target;
  TextureElement element = TextureElement::Color;
  bool operator==(const TextureValue&) const = default;
};

// Vectors and colours are both Vector4.
using ShaderValue = std::variant<float, int, Vector4, Matrix4x4, std::vector<float>, std::vector<Vector4>,
                                 std::vector<Matrix4x4>, TextureValue, Ref<GraphicsBuffer>>;

// Values for shader properties by name: of a material, of one draw, or those that all shaders see.
class ShaderValues {
 public:
  void Set(PropertyId id, ShaderValue value);
  void SetColor(PropertyId id, Color c) { Set(id, Vector4{c.r, c.g, c.b, c.a}); }
  void SetTexture(PropertyId id, const Ref<Texture>& texture) { Set(id, TextureValue{texture}); }
  // Returns the property's value, or null when the property was not set.
  const ShaderValue* Find(PropertyId id) const;
  template <class T>
  T Get(PropertyId id, T missing = {}) const {
    const ShaderValue* value = Find(id);
    const T* typed = value ? std::get_if<T>(value) : nullptr;
    return typed ? *typed : missing;
  }
  bool Remove(PropertyId id);
  void Clear() { _entries.clear(); }

  struct Entry {
    int id;
    ShaderValue value;
    bool operator==(const Entry&) const = default;
  };
  // By rising id.
  const std::vector<Entry>& GetEntries() const { return _entries; }
  bool operator==(const ShaderValues&) const = default;

 private:
  std::vector<Entry> _entries;
};

// Keywords switch variants of shader code on. A small set, used by materials and for all shaders together.
class KeywordSet {
 public:
  void Enable(PropertyId keyword);
  void Disable(PropertyId keyword);
  bool Contains(PropertyId keyword) const;
  const std::vector<int>& GetIds() const { return _ids; }  // rising
  void Clear() { _ids.clear(); }

 private:
  std::vector<int> _ids;
};

// What every shader sees that its material and draw don't say otherwise. Command buffers change it in their order.
struct ShaderGlobals {
  static ShaderValues& GetValues();
  static KeywordSet& GetKeywords();
  static void Clear();
};

}  // namespace rt
