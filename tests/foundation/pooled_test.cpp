#include "foundation/pooled.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <memory>
#include <random>
#include <vector>

namespace {

template <std::size_t size>
struct filled : HXL3_pooled {
  explicit filled(std::byte with) { content.fill(with); }
  bool is_intact(std::byte with) const {
    return std::ranges::all_of(content, [with](std::byte each) { return each == with; });
  }
  std::array<std::byte, size> content;
};

// Objects come and go in any order, and together need many chunks of memory. Each keeps its own content.
template <std::size_t size>
void create_and_delete_many() {
  std::mt19937 random(size);
  std::vector<std::unique_ptr<filled<size>>> objects(1'000'000 / size);
  const auto content_of = [](std::size_t i) { return static_cast<std::byte>(i); };
  for (const unsigned kept : {0u, 2u, 0u, 1u, 3u}) {  // of four
    for (std::size_t n = 0; n < 4 * objects.size(); ++n) {
      const std::size_t i = random() % objects.size();
      ASSERT_TRUE(!objects[i] || objects[i]->is_intact(content_of(i)));
      objects[i] = random() % 4 < kept ? std::make_unique<filled<size>>(content_of(i)) : nullptr;
    }
  }
}

TEST(pooled, keeps_objects_apart) {
  create_and_delete_many<16>();
  create_and_delete_many<40>();
  create_and_delete_many<272>();
  create_and_delete_many<1024>();
  create_and_delete_many<2000>();  // too large for the pool
}

// An application may close its last model while the process ends, after the static objects of the manager.
std::vector<std::unique_ptr<filled<1024>>> deleted_at_exit;
TEST(pooled, is_there_until_the_process_ends) {
  for (int i = 0; i < 1000; ++i) deleted_at_exit.push_back(std::make_unique<filled<1024>>(std::byte{}));
}

}  // namespace
