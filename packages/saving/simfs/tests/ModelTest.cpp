/*
 * Runs random operations on a real container and on a plain map and expects both to agree. Row
 * keeps two copies of the model: `_now` includes the changes of the active transaction,
 * `_committed` is what a rollback returns to. Step picks an action, Change and its helpers apply
 * it to both sides, End settles the copies, and Compare and Reopen check the container against
 * `_now`. The choices come from one seeded generator, so a failing seed and step can be repeated.
 */
#include <random>

#include "saving/simfs/tests/Support.h"

namespace SimFS {
namespace {

// The file system as one map. Its answers say whether the real one must refuse.
struct Model {
  Tree tree;

  // Gives the key of what has the path, a directory before a file, or an empty text.
  std::string Find(const std::string& path) const {
    return tree.contains(path + "/") ? path + "/" : tree.contains(path) ? path : "";
  }
  void MakeParents(const std::string& path) {
    // Each prefix is cut after its slash: "a/b/c" adds "a/" and "a/b/". A path that ends in a
    // slash adds itself too, which Copy and CreateDirectory rely on.
    for (size_t at = 0; (at = path.find('/', at)) != path.npos;) tree[path.substr(0, ++at)];
  }
  Tree::mapped_type& File(const std::string& path) {
    MakeParents(path);
    return tree.try_emplace(path, "", std::vector<uint8_t>(4)).first->second;
  }
  static bool Within(const std::string& path, const std::string& key) {
    return key.ends_with('/') ? path.starts_with(key) : path == key;
  }
  Tree Take(const std::string& key) {
    Tree taken;
    // A directory's entries follow its key in one sorted run, so the loop stops at the first
    // stranger. `at++` steps on before the node is taken out. An empty key takes nothing, which
    // callers use when nothing was found.
    for (auto at = tree.lower_bound(key); at != tree.end() && Within(at->first, key);) taken.insert(tree.extract(at++));
    return taken;
  }
  bool Move(const std::string& from, const std::string& to, bool overwrite) {
    std::string source = Find(from);
    MakeParents(to);
    // A file and a directory may share a name.
    std::string target = source.ends_with('/') ? to + "/" : to, replaced = tree.contains(target) ? target : "";
    // Finding the target taken without leave to overwrite is no error, and the parents made above
    // stay.
    if (from == to || (!replaced.empty() && !overwrite)) return true;
    // Refuses to move a directory into itself ("a" to "a/b") or onto a directory that holds the
    // source ("a/b" to "a"), where clearing the target would remove the source.
    if (Within(to, source) || Within(from, replaced)) return false;
    Take(replaced);
    for (auto& [path, file] : Take(source)) tree[target + path.substr(source.size())] = file;
    return true;
  }
  void Copy(const std::string& from, const std::string& to) {
    std::string source = Find(from), target = source.ends_with('/') ? to + "/" : to;
    MakeParents(target);
    // Takes from a copy of the model, so the source stays and new entries aren't copied again.
    // Empty directories below the source are left out, and the target's attributes are kept.
    for (auto& [path, file] : Model(*this).Take(source))
      if (!path.ends_with('/')) File(target + path.substr(source.size())).first = file.first;
  }
};

// One row of random operations on a container and on the model.
class Row {
 public:
  // Seeds 0 to 6 alternate between blocks of 128 and 256 bytes, and seed 7 takes 1024, so the
  // usual eight rows meet all three sizes.
  explicit Row(int seed) : _random(seed), _blockSize(seed % 8 == 7 ? 1024 : 128 << seed % 2) {
    _customizer.MaxCachedDirectoires = seed % 3 == 0 ? 100 : 3;
    Reopen();
  }

  void Run(int steps) {
    for (int step = 0; step < steps && !testing::Test::HasFailure(); ++step) {
      SCOPED_TRACE(step);
      Step();
    }
    End(true);
    Reopen();
  }

 private:
  int Below(int limit) { return static_cast<int>(_random() % limit); }
  std::string AnyPath() {
    const std::string names[] = {"a", "b", "cd", "名字", std::string(40, 'n')};
    std::string path = names[Below(5)];
    for (int depth = Below(3); depth > 0; --depth) path = names[Below(3)] + "/" + path;
    return path;
  }
  std::string AnyBytes() {
    std::string bytes(1 + Below(Below(12) == 0 ? 30'000 : 500), 0);
    uint32_t next = _random();
    // The top four bits of each step give a letter from 'a' to 'p', so a single draw fills the
    // whole text.
    for (char& c : bytes) c = static_cast<char>('a' + (next = next * 69069 + 1) / (1 << 28));
    return bytes;
  }

  void Step() {
    int choice = Below(100);
    if (choice < 72) return Change(choice);
    if (choice < 78) return _open.push_back(_files->BeginTransaction());
    if (choice < 88) return End(choice < 84);
    if (choice < 94) return UseAnotherTransaction();
    if (choice < 98) return Compare();
    End(true);
    Reopen();
  }

  void Change(int choice) {
    if (!_active && !_open.empty()) {
      _active = _open[Below(std::ssize(_open))];
      std::erase(_open, _active);
      // Makes the transaction hold a change at once, even if the operation below changes nothing.
      // UseAnotherTransaction relies on this when it expects a refusal.
      _files->WriteAllText("mark", "m", _active);
      _now.File("mark").first = "m";
    }
    std::string path = AnyPath(), other = AnyPath();
    // Copies into themselves would grow without bound.
    bool crowded = _now.tree.size() > 120 || std::ranges::any_of(_now.tree, [](const auto& entry) {
                     return std::ranges::count(entry.first, '/') > 12;
                   });
    if (choice < 12 || crowded) {
      _files->Delete(path, SimFSType::Any, _active);
      _now.Take(_now.Find(path));
    } else if (choice < 15) {
      _files->CreateDirectory(path, _active);
      _now.MakeParents(path + "/");
    } else if (choice < 42 && !_now.Find(path).empty()) {
      choice < 35 ? Move(path, other) : Copy(path, other);
    } else {
      // Also reached when a move or copy was drawn but the path names nothing.
      Edit(path);
    }
    if (!_active) _committed = _now;
  }

  void Move(const std::string& from, const std::string& to) {
    bool overwrite = Below(4) > 0, allowed = _now.Move(from, to, overwrite);
    auto code = CodeOf([&] { _files->Move(from, to, SimFSType::Any, overwrite, _active); });
    EXPECT_EQ(code, allowed ? std::nullopt : std::optional(ExceptionType::InvalidOperation)) << from << " to " << to;
    // Without a transaction a refused move is undone as a whole, including the parents the model
    // has made. Within one they stay until it ends.
    if (!allowed && !_active) _now = _committed;
  }

  void Copy(const std::string& from, const std::string& to) {
    _files->Copy(from, to, true, _active);
    _now.Copy(from, to);
  }

  void Edit(const std::string& path) {
    auto& [content, attributes] = _now.File(path);
    auto mode = static_cast<OpenFileMode>(1 + Below(3));
    auto stream = _files->OpenFile(path, mode, _active, Below(600));
    if (mode == OpenFileMode::Truncate) content.clear();
    size_t position = mode == OpenFileMode::Append ? content.size() : 0;
    for (int edits = Below(6); edits > 0; --edits) {
      // The limit stays under the largest file with the smallest blocks: 3 * 255 * 128 = 97,920
      // bytes.
      int choice = Below(8), near = Below(std::min<int>(content.size() + 300, 97'000));
      if (choice == 0) {
        stream->SetLength(near);
        // Growing moves the position to the new end. Shrinking leaves it, possibly beyond the end.
        if (near > std::ssize(content)) position = near;
        content.resize(near);
      } else if (choice < 3) {
        stream->SetPosition(position = near);
        content.resize(std::max(content.size(), position));
      } else if (choice == 3) {
        attributes[Below(4)] = Below(256);
        stream->WriteAttributes(attributes);
      } else if (std::string bytes = AnyBytes(); position + bytes.size() < 97'000) {
        stream->Write(BytesOf(bytes));
        // A position beyond the end leaves a gap, which the write fills with zeros.
        content.resize(std::max(content.size(), position));
        content.replace(position, bytes.size(), bytes);
        position += bytes.size();
      }
      EXPECT_EQ(stream->GetLength(), std::ssize(content));
    }
    stream->Dispose();
  }

  // Beside the transaction that holds changes, another one can change nothing, and its end disturbs nothing.
  void UseAnotherTransaction() {
    rt::Ref<Transaction> other = _files->BeginTransaction();
    if (_active) EXPECT_CODE(_files->WriteAllText(AnyPath(), "x", other), InvalidOperation);
    other->Complete(Below(2));
  }

  void End(bool commit) {
    if (auto ending = std::exchange(_active, nullptr)) ending->Complete(commit);
    // With no active transaction the two copies are already equal, so either way is harmless.
    commit ? _committed = _now : _now = _committed;
  }

  void Compare() {
    Tree tree = ReadTree(*_files);
    for (const auto& [path, file] : _now.tree) ASSERT_TRUE(tree.contains(path) && tree[path] == file) << path;
    // Together with the loop above, equal sizes prove that the container has no extra entry.
    ASSERT_EQ(tree.size(), _now.tree.size());
  }

  void Reopen() {
    if (_files) {
      ExpectNothingLostOrShared(*_files);
      // These transactions hold no changes. The active one must have been ended by the caller.
      for (auto& idle : std::exchange(_open, {})) idle->Commit();
      _files->Dispose();
    }
    _files = rt::New<Filebase>(_stream, _blockSize, 4, _customizer);
    Compare();
    ExpectNothingLostOrShared(*_files);
  }

  std::mt19937 _random;
  uint16_t _blockSize;
  Customizer _customizer;
  rt::Ref<TestStream> _stream = rt::New<TestStream>();
  rt::Ref<Filebase> _files;
  Model _now, _committed;
  std::vector<rt::Ref<Transaction>> _open;
  rt::Ref<Transaction> _active;
};

TEST(SimFSModel, RandomRowsAgreeWithAMap) {
  for (int seed = 0; seed < Rounds("SIMFS_ROWS", 8) && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Row(seed).Run(600);
  }
}

}  // namespace
}  // namespace SimFS
