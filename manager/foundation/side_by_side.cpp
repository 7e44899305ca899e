/*
 * Allocates objects from pools, one for each size rounded up to a multiple of 16: 40 bytes become
 * 48 and use pool 3. Sizes above 1024 go to the global operators. Both operators choose by size,
 * so an object must be deleted with the size it was allocated with.
 */
#include "foundation/side_by_side.h"

#include <array>
#include <memory>
#include <new>
#include <utility>
#include <vector>

namespace {

// Objects of one size. Their memory is kept until none is left.
class equal_objects {
 public:
  void* allocate(std::size_t size) {
    ++count_;
    if (free_) return std::exchange(free_, free_->next);
    if (room_ < size) {
      chunks_.push_back(std::make_unique_for_overwrite<std::byte[]>(chunk_size));
      room_ = chunk_size;
    }
    return chunks_.back().get() + chunk_size - std::exchange(room_, room_ - size);
  }

  void release(void* object) {
    free_ = new (object) free_place{free_};
    // When no object is left, several chunks are all given back, but a single chunk stays, with
    // its free places, for the next objects.
    if (--count_ == 0 && chunks_.size() > 1) *this = {};
  }

 private:
  static constexpr std::size_t chunk_size = 1 << 16;
  struct free_place {
    free_place* next;
  };

  std::vector<std::unique_ptr<std::byte[]>> chunks_;
  std::size_t room_ = 0;  // at the end of the last chunk
  free_place* free_ = nullptr;
  std::size_t count_ = 0;
};

constexpr std::size_t step = 16, largest = 1024;  // larger objects are few
std::array<equal_objects, largest / step + 1> objects;

}  // namespace

void* HXL3_side_by_side::operator new(std::size_t size) {
  if (size > largest) return ::operator new(size);
  const std::size_t steps = (size + step - 1) / step;
  return objects[steps].allocate(steps * step);
}

void HXL3_side_by_side::operator delete(void* object, std::size_t size) {
  if (size > largest) return ::operator delete(object);
  objects[(size + step - 1) / step].release(object);
}
