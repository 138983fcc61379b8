#pragma once
#include "engine/math/Color.h"

namespace rt {

// Debug lines in the world. They are kept only while somebody shows them, who also takes them. Main thread only.
struct Gizmos {
  struct Line {
    Vector3 from, to;
    Color color;
  };
  static Gizmos& Get();

  void DrawLine(Vector3 from, Vector3 to) {
    if (isShown) lines.push_back({from, to, color});
  }

  bool isShown = false;
  Color color = Color::White();
  std::vector<Line> lines;
};

}  // namespace rt
