#pragma once
#include <memory>
#include <set>

#include "saving/keelmoor/Serializer.h"

namespace Keelmoor::Internal {

// Writes the records of a collection that is saved item by item, and remembers what failed actions left undone. Such
// work is made up for with the collection's next change or its owner's next save; otherwise a removed item would come
// back, and shifted ones would be written over each other.
class ItemRecords {
 public:
  struct Record {
    std::string id;  // The id at the time of the change: the item may have another before a queued job runs.
    SavedValue item;
  };
  // What one action deletes and then stores. A store with transactions keeps it whole or not at all.
  struct Batch {
    bool clearsAll = false;
    std::vector<std::string> vacatedIds = {};
    std::vector<Record> records = {};
  };

  // Stores the batch in an action of its own, under the serializer's policy.
  void Store(ISavable& collection, Serializer& serializer, Batch batch);
  bool IsBehind() const;
  // Redoes what is undone, given the records of all items as they are now. It is always an action of its own, so that
  // what can never be stored holds no other save up; with `mustQueue` it waits behind the action that is running.
  void CatchUp(ISavable& collection, std::vector<Record> allItems, bool mustQueue);
  // Notes that what lies under the id is not the record of the item that bears it.
  void MarkStale(const std::string& id);

 private:
  struct Backlog {
    bool clearsAll = false;
    std::set<std::string> vacatedIds, unwrittenIds;
  };
  struct PendingBatch;

  Serializer::Work MakeAction(ISavable& collection, Serializer& serializer, Batch batch);

  std::shared_ptr<Backlog> _backlog;  // Is shared with the actions under way, and made with the first of them.
};

}  // namespace Keelmoor::Internal
