#pragma once
#include <string>

#include "engine/core/Exception.h"

namespace Quillfox::Lib {

// Ends a call that, through authored content, makes itself again and again. Once the limit is met, every further call
// is refused until the outermost has returned: one that makes itself several times would else take for ever.
//
//   static NestingLimit limit(200);
//   NestingLimit::Level level(limit, "the event triggers itself without end");
class NestingLimit {
 public:
  explicit NestingLimit(int deepest) : _deepest(deepest) {}

  // Stands for one call in progress. Throws StackOverflowException with the complaint when the call is refused.
  class Level {
   public:
    Level(NestingLimit& limit, const char* complaint) : _limit(limit) {
      limit._isMet = limit._depth == limit._deepest || (limit._isMet && limit._depth > 0);
      if (limit._isMet) throw rt::StackOverflowException(complaint);
      ++limit._depth;
    }
    Level(const Level&) = delete;
    ~Level() { --_limit._depth; }

   private:
    NestingLimit& _limit;
  };

 private:
  const int _deepest;
  int _depth = 0;
  bool _isMet = false;
};

}  // namespace Quillfox::Lib
