#pragma once

// Exported symbols; all others are hidden. HXL3_BUILD is defined while the library is built.
#ifndef _WIN32
#define HXL3_API __attribute__((visibility("default")))
#elif defined HXL3_BUILD
#define HXL3_API __declspec(dllexport)
#else
#define HXL3_API __declspec(dllimport)
#endif
