/*
 * Loads a library by its bare name and looks up a function in it, with one implementation for
 * Windows and one for systems with dlopen. Both try the folder of this library before the default
 * search, and return null if either the library or the function isn't found.
 */
#include "platform/library.h"

#include <filesystem>
#include <string>

#ifdef _WIN32
#define WIN32_LEAN_AND_MEAN
#include <windows.h>
#else
#include <dlfcn.h>
#endif

#ifdef _WIN32

namespace {

// The folder of this library.
std::filesystem::path own_folder() {
  HMODULE self = nullptr;
  // An address inside this library identifies it, and the reference count stays as it is, so there
  // is nothing to release.
  GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                     reinterpret_cast<const wchar_t*>(&HXL3_find_function), &self);
  std::wstring path(32768, L'\0');
  path.resize(GetModuleFileNameW(self, path.data(), static_cast<DWORD>(path.size())));
  return std::filesystem::path(path).parent_path();
}

}  // namespace

HXL3_function HXL3_find_function(const char* library, const char* function) {
  const std::filesystem::path name = std::string(library) + ".dll";
  HMODULE module = LoadLibraryExW((own_folder() / name).c_str(), nullptr, LOAD_WITH_ALTERED_SEARCH_PATH);
  // The default folders don't include the current one, in which anybody may have put a library.
  if (module == nullptr) module = LoadLibraryExW(name.c_str(), nullptr, LOAD_LIBRARY_SEARCH_DEFAULT_DIRS);
  if (module == nullptr) return nullptr;
  return reinterpret_cast<HXL3_function>(reinterpret_cast<void*>(GetProcAddress(module, function)));
}

#else

HXL3_function HXL3_find_function(const char* library, const char* function) {
  const std::string name = "lib" + std::string(library) + ".so";
  void* module = nullptr;
  Dl_info self;
  // The reported file name may be relative, hence absolute(). RTLD_NOW makes a library with
  // unresolved functions fail here instead of at a later call.
  if (dladdr(reinterpret_cast<void*>(&HXL3_find_function), &self) != 0)
    module = dlopen((std::filesystem::absolute(self.dli_fname).parent_path() / name).c_str(), RTLD_NOW);
  if (module == nullptr) module = dlopen(name.c_str(), RTLD_NOW);
  if (module == nullptr) return nullptr;
  return reinterpret_cast<HXL3_function>(dlsym(module, function));
}

#endif
