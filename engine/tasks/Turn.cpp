#include "engine/tasks/Turn.h"

#include <deque>
#include <map>

#include "engine/tasks/TaskSource.h"

namespace rt {
namespace {

using Line = std::deque<TaskSource<>>;

// Whoever is first in a line has the turn. The end of a process may come to places that are still held.
std::map<std::string, Line>& Lines() {
  static auto& lines = *new std::map<std::string, Line>;
  return lines;
}

}  // namespace

struct Turn::Place {
  explicit Place(std::string name) : name(std::move(name)) { Lines()[this->name].push_back(source); }
  ~Place() {
    Line& line = Lines()[name];
    const bool wasFirst = IsFirst();
    std::erase_if(line, [&](const TaskSource<>& each) { return each.GetTask() == source.GetTask(); });
    if (line.empty())
      Lines().erase(name);
    else if (wasFirst)
      line.front().TrySetResult();
  }
  bool IsFirst() const { return Lines()[name].front().GetTask() == source.GetTask(); }

  const std::string name;
  const TaskSource<> source;
};

Task<Turn> Turn::Take(std::string name, CancelToken token) {
  Turn turn(std::make_shared<Place>(std::move(name)));
  if (!turn._place->IsFirst()) {
    const TaskSource<> source = turn._place->source;
    CancelRegistration cancelling = token.Register([source] { source.TrySetCancelled(); });
    const Task<> wait = source.GetTask();
    co_await wait.End();
    cancelling.Unregister();
    wait.GetResult();
  }
  co_return turn;
}

std::optional<Turn> Turn::TryTake(std::string name) {
  if (Lines().contains(name)) return std::nullopt;
  return Turn(std::make_shared<Place>(std::move(name)));
}

}  // namespace rt
