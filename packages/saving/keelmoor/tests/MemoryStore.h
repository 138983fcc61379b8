/*
 * A serializer that keeps its records in a sorted map from path to text, where tests can read,
 * compare and damage them. Reads, writes and deletes get their key from PathOf, which is also
 * where `failsAt` makes them throw. A record is a body, made by Encode and undone by Decode, with
 * an optional "@order" that BodyOf cuts off again; a derived store may replace the two coders.
 * FailureOf turns an exception into text, so that a test can compare type and parameter in one
 * line.
 */
#pragma once
#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "saving/keelmoor/KmHelper.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

namespace Keelmoor::Test {

using Records = std::map<std::string, std::string>;
using Texts = std::vector<std::string>;

// Keeps a text for each path, followed by "@2" for a save order. A delete takes that one record, a delete-all what lies
// below it.
class MemoryStore : public Serializer {
  RT_LOCAL_OBJECT(MemoryStore, Serializer)
  explicit MemoryStore(rt::Ref<AsyncIO> jobs = rt::New<AsyncIO>()) : _jobs(std::move(jobs)) {
    // By-policy actions run directly until Queue is called.
    SetSavePolicy(SavePolicy::Sync);
  }
  // The sorting matters: listing and delete-all work on neighbouring keys.
  Records records;
  // Paths in the order of writing, repeats included. Deletes and changes of id or order leave no
  // entry.
  Texts written;
  int actions = 0;
  std::optional<std::string> failsAt;  // Nothing works at the paths that begin so.

  // From here on by-policy actions wait for RunJobs.
  void Queue() { SetSavePolicy(SavePolicy::Async); }
  void RunJobs() { _jobs->ForceComplete(); }
  Texts TakeWritten() { return std::exchange(written, {}); }

  rt::Ref<AsyncIO> GetAsyncIO() override { return _jobs; }
  void SaveList(rt::Ref<rt::Object> list, SerializeContext& ctx) override { WriteWhole(list, ctx); }
  void SaveArray(rt::Ref<rt::Object> array, SerializeContext& ctx) override { WriteWhole(array, ctx); }
  void SaveDict(rt::Ref<rt::Object> dictionary, SerializeContext& ctx) override { WriteWhole(dictionary, ctx); }

 protected:
  // The text is the binary form with a '.' behind it, so that its last bytes cannot pass for an order.
  virtual std::string Encode(const rt::Box& value, const rt::Type& declared) {
    std::vector<uint8_t> bytes;
    // An object is passed by reference; a value without one, such as a number, is encoded from its
    // raw data.
    if (value.GetObject())
      Stowbin::StowbinSerializer::SerializeObject(declared, value.GetObject(), bytes);
    else
      Stowbin::StowbinSerializer::Serialize(declared, value.GetData(), bytes);
    return std::string(bytes.begin(), bytes.end()) + '.';
  }
  virtual rt::Box Decode(const std::string& text, const rt::Type& declared) {
    // Leaves out the closing '.', which Encode always adds, so the text is never empty here.
    std::vector<uint8_t> bytes(text.begin(), text.end() - 1);
    if (declared.GetKind() == rt::Kind::Object) return Stowbin::StowbinSerializer::DeserializeObject(declared, bytes);
    // Makes storage of the declared type for the bytes to be read into.
    rt::Box value = rt::Box::Of(declared);
    Stowbin::StowbinSerializer::Deserialize(declared, bytes, value.GetData());
    return value;
  }

  void OnGetContext(SerializeContext&, bool) override { ++actions; }
  void DoSaveObjectImpl(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) override {
    auto ordered = rt::Cast<ISaveWithOrder>(value.GetObject());
    // A path that fails throws here, before anything is noted.
    written.push_back(PathOf(ctx));
    // The right side is evaluated first, so a failing Encode creates no record, though its path is
    // already in `written`.
    records[written.back()] = Encode(value, declared) + (ordered ? "@" + std::to_string(ordered->GetKmOrder()) : "");
  }
  rt::Box DoReadImpl(const rt::Type& declared, SerializeContext& ctx, int& order) override {
    auto found = records.find(PathOf(ctx));
    // An empty box means that there is no record; `order` keeps the caller's value.
    if (found == records.end()) return {};
    std::string body = BodyOf(found->second);
    // For "5@2" the body is "5", and the text from position 2 on gives the order 2. A record
    // without an order leaves `order` alone.
    if (body != found->second) order = std::stoi(found->second.substr(body.size() + 1));
    return Decode(body, declared);
  }
  Texts DoListItems(SerializeContext& ctx) override {
    Texts ids;
    std::string folder = PathOf(ctx) + '/';
    for (auto at = records.lower_bound(folder); at != records.end() && at->first.starts_with(folder); ++at) {
      // Takes direct items only: below "a/" the key "a/b" gives "b", while "a/b.Name" and "a/b/c"
      // are passed over.
      if (at->first.find_first_of("./", folder.size()) == std::string::npos)
        ids.push_back(at->first.substr(folder.size()));
    }
    return ids;
  }
  bool Has(SerializeContext& ctx) override { return records.contains(PathOf(ctx)); }
  // An empty collection leaves no items and so counts as absent.
  bool HasCollection(SerializeContext& ctx) override { return !DoListItems(ctx).empty(); }
  void DoDelete(SerializeContext& ctx) override { records.erase(PathOf(ctx)); }
  void DoDeleteAll(SerializeContext& ctx) override {
    // The two separators are neighbours, and '0' follows them.
    std::string path = PathOf(ctx);
    // For "hall" this removes "hall.Name" and "hall/3" but keeps "hall" itself and "hall2", which
    // sorts behind "hall0".
    records.erase(records.lower_bound(path + '.'), records.lower_bound(path + '0'));
  }
  void DoUpdateId(SerializeContext& ctx, std::string_view oldId, std::string_view newId, Segment type) override {
    auto below = [&](std::string_view id) {
      // Needs a name: a temporary would end with this statement, before PathOf reads the path.
      auto segment = ctx.Path->UsePush(id, type);
      return PathOf(ctx);
    };
    // Without a record at the old id nothing happens; a record at the new id is replaced.
    if (auto record = records.extract(below(oldId))) records[below(newId)] = record.mapped();
  }
  void DoUpdateOrder(SerializeContext& ctx, int order) override {
    // Without this test the lookup below would create an empty record.
    if (!Has(ctx)) return;
    std::string& text = records[PathOf(ctx)];
    // Cuts the old order off first, so "5@2" becomes "5@3" and not "5@2@3".
    text = BodyOf(text) + "@" + std::to_string(order);
  }

 private:
  static std::string BodyOf(const std::string& text) {
    // A closing '.' means that there is no order, even if the bytes contain '@'. Otherwise the
    // last '@' is the divider, and a text without one is returned whole.
    return text.ends_with('.') ? text : text.substr(0, text.find_last_of('@'));
  }
  std::string PathOf(SerializeContext& ctx) const {
    // Compares beginnings, so "hall.Annex" also stops everything below the annex.
    if (failsAt && ctx.Path->AsSpan().starts_with(*failsAt)) throw rt::IOException("The disk is full.");
    return ctx.Path->ToString();
  }
  void WriteWhole(const rt::Ref<rt::Object>& container, SerializeContext& ctx) {
    // A null container is stored as the absence of its record.
    container ? DoSaveObjectImpl(container, container->GetType(), ctx) : DoDelete(ctx);
  }

  rt::Ref<AsyncIO> _jobs;
};

// Returns the error of a call as "TypeName: parameter", or with its message where it names no parameter.
template <class F>
std::string FailureOf(F call) {
  // Catches rt::Exception and what derives from it; another kind of exception passes through to
  // the test.
  try {
    call();
  } catch (const rt::Exception& error) {
    auto argument = dynamic_cast<const rt::ArgumentException*>(&error);
    bool isNamed = argument && !argument->GetParamName().empty();
    return std::string(error.GetTypeName()) + ": " + (isNamed ? argument->GetParamName() : error.GetMessage());
  }
  return "none";
}

}  // namespace Keelmoor::Test
