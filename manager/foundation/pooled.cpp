#include "foundation/pooled.h"

#include <array>
#include <cstdint>
#include <new>
#include <set>
#include <utility>

namespace {

// Memory for objects of one size. It begins at a multiple of its size, so the address of an object leads to
// its chunk.
class chunk {
 public:
  static chunk& of(void* object) {
    return *reinterpret_cast<chunk*>(reinterpret_cast<std::uintptr_t>(object) / size * size);
  }

  void* take(std::size_t object_size) {
    ++count_;
    if (free_) return std::exchange(free_, free_->next);
    return reinterpret_cast<std::byte*>(this) + std::exchange(used_, used_ + object_size);
  }
  void put_back(void* object) {
    --count_;
    free_ = new (object) free_place{free_};
  }
  bool is_empty() const { return count_ == 0; }
  bool is_full(std::size_t object_size) const { return !free_ && used_ + object_size > usable_size; }

  static void* operator new(std::size_t) { return ::operator new(usable_size, std::align_val_t(size)); }
  static void operator delete(void* memory) { ::operator delete(memory, std::align_val_t(size)); }

 private:
  // The rest is room for what the allocator of the system stores between two chunks.
  static constexpr std::size_t size = 1 << 18, usable_size = size - 64;
  struct free_place {
    free_place* next;
  };

  free_place* free_ = nullptr;
  std::size_t count_ = 0, used_ = 64;  // bytes, with these members
};

// All chunks for one size of objects.
class pool {
 public:
  ~pool() {
    for (const chunk* each : with_room_)
      if (each->is_empty()) delete each;
  }

  void* allocate(std::size_t object_size) {
    if (with_room_.empty()) with_room_.insert(new chunk);
    chunk& first = **with_room_.begin();
    void* const place = first.take(object_size);
    if (first.is_full(object_size)) with_room_.erase(&first);
    return place;
  }

  void release(void* object, std::size_t object_size) {
    chunk& its = chunk::of(object);
    if (its.is_full(object_size)) with_room_.insert(&its);
    its.put_back(object);
    if (!its.is_empty() || with_room_.size() == 1) return;
    with_room_.erase(&its);
    delete &its;
  }

 private:
  std::set<chunk*> with_room_;
};

constexpr std::size_t step = 16, largest = 1024;  // larger objects are few
std::array<pool, largest / step + 1> pools;

bool is_pooled(std::size_t size) {
#ifdef __SANITIZE_ADDRESS__  // it watches what it allocates itself
  return false;
#endif
  return size <= largest;
}
std::size_t rounded(std::size_t size) { return (size + step - 1) / step * step; }

}  // namespace

void* HXL3_pooled::operator new(std::size_t size) {
  return is_pooled(size) ? pools[rounded(size) / step].allocate(rounded(size)) : ::operator new(size);
}

void HXL3_pooled::operator delete(void* object, std::size_t size) {
  is_pooled(size) ? pools[rounded(size) / step].release(object, rounded(size)) : ::operator delete(object);
}
