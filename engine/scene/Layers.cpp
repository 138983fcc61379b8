/*
 * Keeps one table of 32 layer names, read and changed by number after a range check, or searched
 * by name. A state reset puts the usual names back.
 */
#include "engine/scene/Layers.h"

#include <array>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace rt {
namespace {

std::array<std::string, 32> MakeUsualNames() { return {"Default", "", "", "", "", "UI"}; }

std::array<std::string, 32>& Names() {
  static std::array<std::string, 32> names = MakeUsualNames();
  return names;
}

std::string& At(int layer) {
  if (layer < 0 || layer > 31) throw ArgumentOutOfRangeException("layer", "A layer is a number from 0 to 31.");
  return Names()[layer];
}

}  // namespace

int Layers::GetNumber(std::string_view name) {
  // An empty name would match layer 1, which has none, so it skips the search and gives -1.
  for (int i = 0; i < 32 && !name.empty(); ++i) {
    if (Names()[i] == name) return i;
  }
  return -1;
}
const std::string& Layers::GetName(int layer) { return At(layer); }
void Layers::SetName(int layer, const std::string& name) { At(layer) = name; }

static const StateReset reset([] { Names() = MakeUsualNames(); });

}  // namespace rt
