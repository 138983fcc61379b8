#pragma once
#include <memory>
#include <optional>
#include <string>

#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {

// One at a time, in the order of asking: whoever writes to a folder holds the turn of its path. It ends with the
// object, and the next in line goes on. Who holds a turn and asks for the same one again waits for ever. For the main
// thread.
//
//   const Turn turn = co_await Turn::Take(Path::GetFullPath(folder), token);
class Turn {
 public:
  static Task<Turn> Take(std::string name, CancelToken token = {});
  // Nothing when somebody has it.
  static std::optional<Turn> TryTake(std::string name);

 private:
  struct Place;
  explicit Turn(std::shared_ptr<Place> place) : _place(std::move(place)) {}

  std::shared_ptr<Place> _place;
};

}  // namespace rt
