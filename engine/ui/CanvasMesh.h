#pragma once
#include <optional>

#include "engine/render/Renderer.h"
#include "engine/ui/UIGeometry.h"

namespace rt {

// The elements of a canvas in as few draws as their order allows: those with the same material and texture come together
// where nothing that lies between them overlaps.
class CanvasMesh {
 public:
  struct Item {
    const UIGeometry* geometry;
    uint64_t version;  // of the geometry
    Ref<Material> material;
    Matrix4x4 matrix;  // to the canvas
    float alpha;
    std::optional<Rect> clip;
    bool operator==(const Item&) const = default;
  };
  // From the back to the front. Nothing happens when they are the same as before.
  void Update(std::vector<Item> items);

  // Their matrix is still to be set.
  const std::vector<RendererDraw>& GetDraws() const { return _draws; }
  const Bounds& GetBounds() const { return _bounds; }

 private:
  struct Batch {
    Ref<Material> material;
    Ref<Texture> texture;
    Rect area;
    std::vector<Rect> areas;
    std::vector<UIVertex> corners;
  };
  void Add(const Item& item, const UIGeometry::Part& part);
  Batch& FindBatch(const Item& item, const Ref<Texture>& texture, const Rect& area);
  void Write();

  std::vector<Item> _items;
  std::vector<Batch> _batches;
  std::vector<UIVertex> _moved;
  std::vector<RendererDraw> _draws;
  Bounds _bounds;
};

}  // namespace rt
