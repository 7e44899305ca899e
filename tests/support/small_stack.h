#pragma once

#include <pthread.h>

#include <functional>

// A program for Windows has 1 MB of stack. However large a model is, that has to be enough.
inline void run_with_small_stack(std::function<void()> test) {
  constexpr std::size_t size = 1 << 20;
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, size);
  pthread_t thread;
  const auto run = [](void* asked) -> void* {
    (*static_cast<std::function<void()>*>(asked))();
    return nullptr;
  };
  if (pthread_create(&thread, &attributes, run, &test) == 0) pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}
