#pragma once

#include <vector>

struct HXL3_linked_bodies;
struct HXL3_rigid_cluster;

// Places each cluster by itself whose constraints don't hold, and then all together, each as one body. False
// when that leads nowhere; then all are where they were.
bool HXL3_place_by_clusters(const HXL3_linked_bodies& linked,
                            const std::vector<HXL3_rigid_cluster>& clusters);
// The same, where nearly all are in a few clusters, and only as long as one body after the other finds its
// place in them: then hardly anything is left to be solved for.
bool HXL3_place_one_by_one_in_clusters(const HXL3_linked_bodies& linked,
                                       const std::vector<HXL3_rigid_cluster>& clusters);
