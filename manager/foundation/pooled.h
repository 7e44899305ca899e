#pragma once

#include <cstddef>

// Base of the classes that a model consists of. An evaluation walks over all nodes mostly in order of
// creation, and large models don't fit into the cache. So objects of one size lie side by side, where the
// processor fetches them ahead. std::pmr pools are as fast, but return no memory while a model is open.
class HXL3_pooled {
 public:
  static void* operator new(std::size_t size);
  static void operator delete(void* object, std::size_t size);
};
