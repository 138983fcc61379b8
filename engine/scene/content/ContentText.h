#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// The text form of scenes, templates and data assets, for people as much as for programs. Indentation says what belongs
// to what; a line whose first sign is # is a remark.
//
//   object "Hall lamp" &lamp
//     layer: 5
//     Transform
//       localPosition: 0 2.5 0
//     Kestrum.Hall.Lamp
//       title: "Lamp \"A\""
//       colours: [(1 0 0 1) (0 1 0 1)]
//       picture: @"textures/lamp.png"
//       switch: &switch
//       steps:
//         - !Kestrum.Hall.Wait
//           seconds: 2
//         - none
//     object Switch &switch
//
// Parsing gives a tree of nodes. A damaged line is noted and left out with what belongs to it, the rest is there.
struct ContentNode {
  enum class Kind : uint8_t {
    Element,   // a line of words: `object Lamp &lamp`
    Fields,    // entries with a key: an indented block, or {a: 1 b: 2}; also an empty value
    Sequence,  // entries without: a block of "- " lines, or (1 2 3), [1 2 3], or several values on a line
    Word,      // a number, true, none, the name of an enumeration's value
    Text,      // "quoted"
    Label,     // &lamp: another place in the same content
    Address,   // @"textures/lamp.png": an asset
  };
  Kind kind = Kind::Fields;
  uint32_t line = 0;
  uint32_t firstChild = 0;  // 0: none
  uint32_t next = 0;
  std::string_view key;        // of an entry
  std::string_view text;       // an element's first word, a word, what lies between the quotes, a label, an address
  std::string_view argument;   // an element's second word
  std::string_view className;  // after the ! of an entry
  std::string_view label;      // that this node can be referred to by
};

class ContentText {
 public:
  struct Problem {
    uint32_t line;
    std::string text;
  };
  ContentText(std::string text, std::string file);

  const std::string& GetFile() const { return _file; }
  const ContentNode& GetRoot() const { return _nodes[0]; }
  const std::vector<Problem>& GetProblems() const { return _problems; }

  class Iterator {
   public:
    Iterator(const ContentText& content, uint32_t at) : _content(&content), _at(at) {}
    const ContentNode& operator*() const { return _content->_nodes[_at]; }
    Iterator& operator++() { return _at = _content->_nodes[_at].next, *this; }
    bool operator!=(const Iterator& other) const { return _at != other._at; }

   private:
    const ContentText* _content;
    uint32_t _at;
  };
  struct Range {
    Iterator first, last;
    Iterator begin() const { return first; }
    Iterator end() const { return last; }
  };
  Range GetChildren(const ContentNode& node) const { return {{*this, node.firstChild}, {*this, 0}}; }
  size_t CountChildren(const ContentNode& node) const;
  // All nodes, in the order of the text, the root first.
  const std::vector<ContentNode>& GetNodes() const { return _nodes; }
  // Returns the addresses of all assets that the content refers to, each as often as it is referred to.
  std::vector<std::string> GetAddresses() const;

  // What stands between quotes, with its escapes (\n \t \" \\ \u{1F600}) put in place.
  static std::string Unescape(std::string_view text);
  static std::string Escape(std::string_view text);

 private:
  friend class ContentParser;
  std::unique_ptr<const std::string> _text;  // what the nodes point into
  std::string _file;
  std::vector<ContentNode> _nodes;
  std::vector<Problem> _problems;
};

}  // namespace rt
