#pragma once
#include <array>
#include <cstdint>

namespace rt {

// Which of the 32 layers of scene objects touch each other. All do at first.
class LayerPairs {
 public:
  LayerPairs() { _rows.fill(~0u); }
  // ArgumentOutOfRangeException for a layer outside 0 to 31.
  bool Get(int a, int b) const { return _rows[Check(a)] >> Check(b) & 1; }
  void Set(int a, int b, bool collide);
  // Returns the layers that this one touches, one bit for each.
  uint32_t GetMask(int layer) const { return _rows[Check(layer)]; }
  // Differs after every change.
  uint32_t GetVersion() const { return _version; }

 private:
  static int Check(int layer);
  std::array<uint32_t, 32> _rows;
  uint32_t _version = 0;
};

}  // namespace rt
