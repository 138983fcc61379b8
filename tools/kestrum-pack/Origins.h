#pragma once
#include <string>
#include <vector>

// A game's content is gathered from several folders, one copied over the other, before the tools work on it. Authors
// must hear of their own files, not of the copies.
class Origins {
 public:
  Origins() = default;
  // Takes all "--from FOLDER" out of a program's arguments.
  explicit Origins(std::vector<std::string>& arguments);
  // Returns the message with the paths of files below `copy` replaced by those that they were copied from.
  std::string Name(std::string message, const std::string& copy) const;

 private:
  std::vector<std::string> _folders;
};
