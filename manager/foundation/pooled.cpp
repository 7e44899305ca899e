#include "foundation/pooled.h"

#include <array>
#include <cstdint>
#include <new>
#include <utility>

#include "foundation/node.h"

namespace {

// Memory for objects of one size. It begins at a multiple of its size, so the address of an object leads to
// its chunk.
class chunk : public HXL3_node {
 public:
  using HXL3_node::HXL3_node;
  static chunk& of(void* object) {
    return *reinterpret_cast<chunk*>(reinterpret_cast<std::uintptr_t>(object) / size * size);
  }

  void* take(std::size_t object_size) {
    ++count_;
    if (free_) return std::exchange(free_, free_->next);
    return reinterpret_cast<std::byte*>(this) + std::exchange(used_, used_ + object_size);
  }
  void put_back(void* object) {
    free_ = new (object) free_place{free_};
    if (--count_ == 0) free_ = nullptr, used_ = head;
  }
  bool is_empty() const { return count_ == 0; }
  bool is_full(std::size_t object_size) const { return !free_ && used_ + object_size > usable_size; }

  static void* operator new(std::size_t) { return ::operator new(usable_size, std::align_val_t(size)); }
  static void operator delete(void* memory) { ::operator delete(memory, std::align_val_t(size)); }

 private:
  // The rest is room for what the allocator of the system stores between two chunks.
  static constexpr std::size_t size = 1 << 18, usable_size = size - 64;
  static constexpr std::size_t head = 64;  // with these members
  struct free_place {
    free_place* next;
  };

  free_place* free_ = nullptr;
  std::size_t count_ = 0, used_ = head;  // bytes
};

// Empty chunks, for objects of any size. Some are kept, since fresh memory is slow: the system clears it
// first.
class spare_chunks {
 public:
  void move_one_to(HXL3_node_list& list) {
    if (chunks_.is_empty()) {
      new chunk(&list);
    } else {
      chunks_.first()->move_to_list(&list);
      --count_;
    }
  }
  void add(chunk& empty) {
    if (count_ == most) return empty.destroy();
    empty.move_to_list(&chunks_);
    ++count_;
  }
  void release() {
    chunks_.destroy_nodes();
    count_ = 0;
  }

 private:
  static constexpr int most = 64;  // 16 MB
  HXL3_node_list chunks_;
  int count_ = 0;
};

constexpr std::size_t step = 16, largest = 1024;  // larger objects are few

// The lists have no destructors: while the process ends, an application may close its models after the static
// objects of the library have been destroyed.
constinit std::array<HXL3_node_list, largest / step + 1> chunks_with_room;
constinit spare_chunks spare;

// A process that unloads the library gets the spare memory back.
const struct unloading {
  ~unloading() { spare.release(); }
} unloading;

void* allocate(std::size_t size) {
  HXL3_node_list& with_room = chunks_with_room[size / step];
  if (with_room.is_empty()) spare.move_one_to(with_room);
  chunk& first = static_cast<chunk&>(*with_room.first());
  void* const place = first.take(size);
  if (first.is_full(size)) first.move_to_list(nullptr);
  return place;
}

void release(void* object, std::size_t size) {
  chunk& its = chunk::of(object);
  its.move_to_list(&chunks_with_room[size / step]);
  its.put_back(object);
  if (its.is_empty()) spare.add(its);
}

bool is_pooled(std::size_t size) {
#ifdef __SANITIZE_ADDRESS__  // it watches what it allocates itself
  return false;
#endif
  return size <= largest;
}
std::size_t rounded(std::size_t size) { return (size + step - 1) / step * step; }

}  // namespace

void* HXL3_pooled::operator new(std::size_t size) {
  return is_pooled(size) ? allocate(rounded(size)) : ::operator new(size);
}

void HXL3_pooled::operator delete(void* object, std::size_t size) {
  is_pooled(size) ? release(object, rounded(size)) : ::operator delete(object, size);
}
