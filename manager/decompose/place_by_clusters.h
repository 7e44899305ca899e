#pragma once

#include <vector>

class HXL3_joined_bodies;

// Finds the rigid clusters among some that hang together without a place, places each by itself, and then all
// of them together, each as one body. False when there are none, or that leads nowhere; then all are where
// they were.
bool HXL3_place_by_clusters(const HXL3_joined_bodies& model, const std::vector<int>& part,
                            const std::vector<char>& is_placed, double size);
