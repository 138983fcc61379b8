#pragma once
#include <optional>

#include "engine/render/Renderer.h"
#include "engine/ui/UIGeometry.h"

namespace rt {

// The elements of a canvas in as few draws as their order allows: those with the same material and texture come
// together where nothing that lies between them overlaps.
class CanvasMesh {
 public:
  struct Item {
    const UIGeometry* geometry;
    uint64_t version;  // of the geometry
    Ref<Material> material;
    Matrix4x4 matrix;  // to the canvas
    float alpha;
    std::optional<Rect> clip;
    std::vector<Vector3> edges;  // as a CanvasElement has them
    bool operator==(const Item&) const = default;
  };
  // From the back to the front. Nothing happens when they are the same as before.
  void Update(std::vector<Item> items);

  // Their matrix is still to be set.
  const std::vector<RendererDraw>& GetDraws() const { return _draws; }
  const Bounds& GetBounds() const { return _bounds; }

 private:
  struct Piece {
    const Item* item;
    const UIGeometry::Part* part;
    std::vector<UIVertex> cut;  // in its place, and moved already, where a mask leaves only some of it
  };
  struct Batch {
    Ref<Material> material;
    Ref<Texture> texture;
    Rect area;
    std::vector<Rect> areas;
    std::vector<Piece> pieces;
    size_t cornerCount = 0;
  };
  void Add(const Item& item, const UIGeometry::Part& part);
  Batch& FindBatch(const Item& item, const Ref<Texture>& texture, const Rect& area);
  void Write();

  std::vector<Item> _items;
  std::vector<Batch> _batches;  // while they are written
  std::vector<RendererDraw> _draws;
  Bounds _bounds;
};

}  // namespace rt
