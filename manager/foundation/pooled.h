#pragma once

#include <cstddef>

// Base of the classes that a model consists of. An evaluation walks over all nodes several times, mostly in
// the order in which they were created, and a large model doesn't fit into the cache. So objects of one size
// lie side by side in memory, where the processor fetches them ahead.
class HXL3_pooled {
 public:
  static void* operator new(std::size_t size);
  static void operator delete(void* object, std::size_t size);
};
