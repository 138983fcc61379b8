/*
 * Turns the text form of content into one vector of nodes that are linked by index. The parser
 * takes line after line, keeps a stack of the blocks that the current line may belong to, and
 * hangs the line's node below the nearest one with less indentation. A damaged line becomes a
 * problem in the list, its nodes are taken back and the deeper lines below it are skipped. Nodes
 * only hold views into the text that ContentText owns, so escapes stay as written until Unescape
 * is called.
 */
#include "engine/scene/content/ContentText.h"

#include <array>
#include <charconv>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace rt {
namespace {

// Bounds the recursion between ParseValue and ParseEntries, so that a long row of brackets cannot
// use up the stack.
constexpr int kDeepest = 100;  // brackets within brackets
// Compared with the size of _blocks, where the root counts too: a line can have at most 499 others
// above it.
constexpr size_t kDeepestBlock = 500;

// A comma is no more than a blank: (1, 2) and (1 2) give the same nodes.
bool IsBlankSign(char c) { return c == ' ' || c == ',' || c == '\t'; }
// Looked up for every sign of a text.
constexpr auto kWordEnds = [] {
  // One entry for each value of a byte. The lookups cast to uint8_t, since a char above 127 may be
  // negative and would lead in front of the table.
  std::array<bool, 256> ends{};
  for (char c : std::string_view(" ,\t()[]{}\"&!:")) ends[uint8_t(c)] = true;
  return ends;
}();
bool EndsWord(char c) { return kWordEnds[uint8_t(c)]; }

}  // namespace

class ContentParser {
 public:
  explicit ContentParser(ContentText& content) : _content(content), _nodes(content._nodes) {}

  void Parse() {
    // Node 0 is the root. It is nobody's child, which is why 0 can mean "none" in firstChild and
    // next.
    _nodes.emplace_back();
    // With an indentation of -1 the root's block is below that of any line, so ParseLine never
    // pops it and _blocks.back() is there at all times.
    _blocks.push_back({-1, 0, 0, true});
    std::string_view text = *_content._text;
    while (!text.empty()) {
      size_t end = text.find('\n');
      std::string_view line = text.substr(0, end);
      text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
      ++_line;
      if (line.ends_with('\r')) line.remove_suffix(1);
      size_t indent = line.find_first_not_of(' ');
      // Blank lines and remarks leave the stack alone, so they close no block, wherever they
      // begin.
      if (indent == std::string_view::npos || line[indent] == '#') continue;
      if (line[indent] == '\t') _content._problems.push_back({_line, "tabs cannot indent, use spaces"});
      else ParseLine(int(indent), line.substr(indent));
    }
  }

 private:
  // An open place in the tree. lastChild is 0 while there is no child, and saves walking the chain
  // of siblings for each new one.
  struct Block {
    int indent;
    uint32_t node;
    uint32_t lastChild;
    bool isOpen;  // lines may follow that belong to it
  };
  // Thrown anywhere in the reading of a line and caught in ParseLine, which turns it into a
  // Problem with the line's number.
  struct Damage {
    std::string text;
  };

  // Returns where the first field of an item begins that has it on the line of its dash ("- name: lamp"), or 0.
  static size_t FindFieldBehindDash(std::string_view line) {
    if (!line.starts_with("- ")) return 0;
    // For "- name: lamp" start is 2 and end stops at the colon, so 2 is returned. "- none" has no
    // colon, and in "- !Wait" the word is empty, so both give 0 and are read as plain items.
    size_t start = std::min(line.find_first_not_of(' ', 1), line.size()), end = start;
    while (end < line.size() && !EndsWord(line[end])) ++end;
    return end > start && end < line.size() && line[end] == ':' ? start : 0;
  }

  void ParseLine(int indent, std::string_view line) {
    if (size_t field = FindFieldBehindDash(line)) {
      // The line is read as two: a bare dash, then the field at its own column. With the dash at 4
      // the field is at 6, so further fields at 6 on the next lines become its siblings in the
      // same item.
      ParseLine(indent, "-");
      return ParseLine(indent + int(field), line.substr(field));
    }
    // After damage at 4, lines at 6 are dropped, and the first one at 4 or less is read again.
    // This also drops the field behind a dash whose item was damaged.
    if (_skipBelow >= 0 && indent > _skipBelow) return;
    _skipBelow = -1;
    while (_blocks.back().indent >= indent) _blocks.pop_back();
    // Nodes from here on belong to this line. It is linked to its parent only after the last
    // check, so cutting the vector back to this size leaves no link to a removed node.
    size_t before = _nodes.size();
    _rest = line;
    try {
      if (_blocks.size() > kDeepestBlock) throw Damage{"too deeply nested"};
      // The dash needs a blank or the line's end behind it; otherwise it is part of a word, as in
      // "-5".
      bool isItem = _rest[0] == '-' && (_rest.size() == 1 || _rest[1] == ' ');
      uint32_t node = isItem ? ParseItem() : ParseEntry();
      Block& parent = _blocks.back();
      if (!parent.isOpen) throw Damage{"the line that this one belongs to has its value already"};
      // Taken only after the line was parsed, because adding nodes may move the whole vector.
      ContentNode& owner = _nodes[parent.node];
      // Lines without a colon can stand only at the root or below an "object" line.
      const bool takesElements =
          parent.node == 0 || (owner.kind == ContentNode::Kind::Element && owner.text == "object");
      if (_nodes[node].kind == ContentNode::Kind::Element && !takesElements)
        throw Damage{"a colon is missing behind \"" + std::string(_nodes[node].text) + "\""};
      if (owner.kind != ContentNode::Kind::Element) {
        auto kind = isItem ? ContentNode::Kind::Sequence : ContentNode::Kind::Fields;
        // An empty value starts as Fields. Its first child decides whether it is a list, and later
        // children have to agree.
        if (!owner.firstChild) owner.kind = kind;
        else if (owner.kind != kind) throw Damage{"a list has \"- \" in front of every item, and nothing else has"};
      } else if (isItem) {
        throw Damage{"an item of no list"};
      }
      Append(parent.node, parent.lastChild, node);
      _blocks.push_back({indent, node, 0, _mayHaveBlock});
    } catch (const Damage& damage) {
      _nodes.resize(before);
      _content._problems.push_back({_line, damage.text});
      _skipBelow = indent;
    }
  }

  // `last` is the caller's note of the last sibling and is moved on here; 0 makes the node the
  // first child.
  void Append(uint32_t parent, uint32_t& last, uint32_t node) {
    (last ? _nodes[last].next : _nodes[parent].firstChild) = node;
    last = node;
  }
  uint32_t Add(ContentNode::Kind kind, std::string_view text = {}) {
    ContentNode node;
    node.kind = kind;
    node.line = _line;
    node.text = text;
    _nodes.push_back(node);
    // Callers keep the index and not a reference, which the next Add could leave dangling.
    return uint32_t(_nodes.size() - 1);
  }

  uint32_t ParseItem() {
    _rest.remove_prefix(1);
    return ParseRest();
  }

  // A colon behind the first word makes an entry with a key; without one the line is an element,
  // with an optional second word and label.
  uint32_t ParseEntry() {
    std::string_view first = ReadWord();
    if (!_rest.empty() && _rest[0] == ':') {
      _rest.remove_prefix(1);
      uint32_t node = ParseRest();
      _nodes[node].key = first;
      return node;
    }
    uint32_t node = Add(ContentNode::Kind::Element, first);
    SkipBlanks();
    if (!_rest.empty() && _rest[0] != '&') _nodes[node].argument = ReadWord();
    ParseLabel(node);
    if (!_rest.empty()) throw Damage{"cannot read \"" + std::string(_rest) + "\""};
    _mayHaveBlock = true;
    return node;
  }

  // The value after a key or a dash: in the line, or in the block that follows.
  uint32_t ParseRest() {
    SkipBlanks();
    std::string_view className;
    if (!_rest.empty() && _rest[0] == '!') className = ReadClass();
    uint32_t node;
    SkipBlanks();
    // Behind a class, & names this node and a block may follow. Without a class, as in "switch:
    // &switch", it is a value that refers to another node, and ParseValue reads it.
    if (_rest.empty() || (!className.empty() && _rest[0] == '&')) {
      node = Add(ContentNode::Kind::Fields);
      ParseLabel(node);
      _mayHaveBlock = true;
    } else {
      node = ParseValue(0);
      SkipBlanks();
      if (!_rest.empty()) {
        // Several values: a sequence around them.
        uint32_t last = node;
        // For "0 2.5 0" the first 0 is a node already. The sequence takes it as its first child,
        // and the other two are appended.
        node = Add(ContentNode::Kind::Sequence);
        _nodes[node].firstChild = last;
        while (!_rest.empty()) {
          uint32_t value = ParseValue(0);
          Append(node, last, value);
          SkipBlanks();
        }
      }
      // The value is complete, so a deeper line that follows is reported as damage.
      _mayHaveBlock = false;
    }
    if (!className.empty()) _nodes[node].className = className;
    if (!_rest.empty()) throw Damage{"cannot read \"" + std::string(_rest) + "\""};
    return node;
  }

  // The caller must expect a value here: at the end of the line, or at a closing bracket, ReadWord
  // throws.
  uint32_t ParseValue(int depth) {
    if (depth > kDeepest) throw Damage{"too many brackets"};
    SkipBlanks();
    char c = _rest.empty() ? '\0' : _rest[0];
    if (c == '(') return ParseEntries(')', depth);
    if (c == '[') return ParseEntries(']', depth);
    if (c == '{') return ParseEntries('}', depth);
    if (c == '"') return Add(ContentNode::Kind::Text, ReadQuoted());
    if (c == '&') {
      _rest.remove_prefix(1);
      return Add(ContentNode::Kind::Label, ReadWord());
    }
    if (c == '@') {
      _rest.remove_prefix(1);
      return Add(ContentNode::Kind::Address, ReadWord());
    }
    if (c == '!') {
      std::string_view className = ReadClass();
      SkipBlanks();
      // Without braces the class stands for an object with no fields given.
      uint32_t node = !_rest.empty() && _rest[0] == '{' ? ParseEntries('}', depth) : Add(ContentNode::Kind::Fields);
      _nodes[node].className = className;
      return node;
    }
    return Add(ContentNode::Kind::Word, ReadWord());
  }

  // Expects the opening bracket at the front of _rest. Since _rest is a single line, the closing
  // one must be on that line too.
  uint32_t ParseEntries(char end, int depth) {
    _rest.remove_prefix(1);
    bool hasKeys = end == '}';
    uint32_t node = Add(hasKeys ? ContentNode::Kind::Fields : ContentNode::Kind::Sequence);
    uint32_t last = 0;
    for (;;) {
      SkipBlanks();
      if (_rest.empty()) throw Damage{std::string("a ") + end + " is missing"};
      if (_rest[0] == end) break;
      std::string_view key;
      if (hasKeys) {
        key = ReadWord();
        if (_rest.empty() || _rest[0] != ':') throw Damage{"a : is missing after \"" + std::string(key) + "\""};
        _rest.remove_prefix(1);
      }
      uint32_t value = ParseValue(depth + 1);
      _nodes[value].key = key;
      Append(node, last, value);
    }
    _rest.remove_prefix(1);
    return node;
  }

  void ParseLabel(uint32_t node) {
    SkipBlanks();
    if (_rest.empty() || _rest[0] != '&') return;
    _rest.remove_prefix(1);
    _nodes[node].label = ReadWord();
    SkipBlanks();
  }

  void SkipBlanks() {
    while (!_rest.empty() && IsBlankSign(_rest[0])) _rest.remove_prefix(1);
  }
  std::string_view ReadClass() {
    _rest.remove_prefix(1);
    return ReadWord();
  }
  // A bare or a quoted one.
  std::string_view ReadWord() {
    if (!_rest.empty() && _rest[0] == '"') return ReadQuoted();
    size_t end = 0;
    while (end < _rest.size() && !EndsWord(_rest[end])) ++end;
    // Refusing an empty word also keeps the loops over values going: each value takes at least one
    // sign off _rest or throws.
    if (end == 0) throw Damage{"cannot read \"" + std::string(_rest) + "\""};
    std::string_view word = _rest.substr(0, end);
    _rest.remove_prefix(end);
    return word;
  }
  std::string_view ReadQuoted() {
    // Starts behind the opening quote. A backslash takes the next sign with it, so \" does not end
    // the text. If it is the last sign, end goes past the size, hence the >= below.
    size_t end = 1;
    while (end < _rest.size() && _rest[end] != '"') end += _rest[end] == '\\' ? 2 : 1;
    if (end >= _rest.size()) throw Damage{"a text does not end"};
    std::string_view text = _rest.substr(1, end - 1);
    _rest.remove_prefix(end + 1);
    return text;
  }

  ContentText& _content;
  std::vector<ContentNode>& _nodes;
  // The innermost is last, and indentations rise strictly from the root's -1.
  std::vector<Block> _blocks;
  std::string_view _rest;
  uint32_t _line = 0;
  int _skipBelow = -1;  // the indentation of a damaged line
  // Set by ParseItem and ParseEntry for the line just read, and becomes isOpen of its block.
  bool _mayHaveBlock = false;
};

// The text has its own place on the heap, so the views in the nodes stay valid when the
// ContentText is moved, even for a string short enough to be stored inside the object.
ContentText::ContentText(std::string text, std::string file)
    : _text(std::make_unique<const std::string>(DecodeText(std::move(text)))), _file(std::move(file)) {
  // An estimate that saves regrowing; more nodes than that are no problem.
  _nodes.reserve(_text->size() / 12);
  ContentParser(*this).Parse();
}

std::vector<std::string> ContentText::GetAddresses() const {
  std::vector<std::string> result;
  for (const ContentNode& node : _nodes) {
    if (node.kind == ContentNode::Kind::Address) result.push_back(Unescape(node.text));
  }
  return result;
}

size_t ContentText::CountChildren(const ContentNode& node) const {
  size_t count = 0;
  for (uint32_t at = node.firstChild; at; at = _nodes[at].next) ++count;
  return count;
}

std::string ContentText::Unescape(std::string_view text) {
  if (text.find('\\') == std::string_view::npos) return std::string(text);
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    // A backslash at the very end has nothing to escape and is dropped.
    if (text[i] != '\\' || ++i == text.size()) {
      if (i < text.size()) result += text[i];
      continue;
    }
    switch (text[i]) {
      case 'n': result += '\n'; break;
      case 'r': result += '\r'; break;
      case 't': result += '\t'; break;
      case 'u': {
        uint32_t code = 0;
        // \u{1F600}
        size_t close = std::min(text.find('}', i), text.size());
        const char* digits = text.data() + std::min(i + 2, close);
        auto [end, error] = std::from_chars(digits, text.data() + close, code, 16);
        // No digits, a number that overflows, or one beyond the last code point gives the
        // replacement character.
        AppendCharacter(result, error == std::errc() && code <= 0x10FFFF ? code : 0xFFFD);
        // Goes on behind the brace. Without one, close is the end of the text, and the rest is
        // used up.
        i = close;
        break;
      }
      // Covers \" and \\, and takes an unknown escape as the sign itself.
      default: result += text[i];
    }
  }
  return result;
}

// Replaces what would end a quoted text or its line. Unescape gives the original back.
std::string ContentText::Escape(std::string_view text) {
  std::string result;
  for (char c : text) {
    switch (c) {
      case '\n': result += "\\n"; break;
      case '\r': result += "\\r"; break;
      case '\t': result += "\\t"; break;
      case '"': result += "\\\""; break;
      case '\\': result += "\\\\"; break;
      default: result += c;
    }
  }
  return result;
}

}  // namespace rt
