#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/math/Vector.h"

namespace host {

// What the user has asked for; usage.txt explains each member.
struct CommandLine {
  struct Touch {
    rt::Vector2 from, to;  // in pixels from the top left; the same for a tap
    int framesBefore = 0;
  };

  std::string game;  // empty when none was named
  std::string language = "en";
  int width = 1280, height = 720;
  std::string storage;
  bool fresh = false;
  std::string games;
  std::string logServer;
  bool milestones = false, log = false, debug = false, help = false;
  std::vector<Touch> touches;
  std::optional<int> frames;
  std::string picture;
  bool tree = false;

  bool WantsWindow() const { return touches.empty() && !frames && picture.empty() && !tree; }

  // An ArgumentException says what cannot be understood.
  static CommandLine Parse(std::span<char* const> arguments);
};

}  // namespace host
