#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "numeric/subdiagram_geometry_entry.h"

class HXL3_d_node;
class HXL3_g_node;

// Geometry of a group whose shape follows other geometry of it (HXL3_DEPENDENCE). How, only the application
// knows: it asks where everything has moved (HXL3_enquire_transform2), and answers for the new shape from
// then on. So what the equations feel through such a shape is found by differences.
class HXL3_dependent_geometries {
 public:
  HXL3_dependent_geometries() = default;
  ~HXL3_dependent_geometries() { follow(); }  // to where the nodes stand in the end
  HXL3_dependent_geometries(const HXL3_dependent_geometries&) = delete;
  HXL3_dependent_geometries& operator=(const HXL3_dependent_geometries&) = delete;

  void add(const HXL3_d_node& dependence, HXL3_subdiagram_geometry_entry& followed);
  void put_in_order();  // once all are added
  bool is_empty() const { return shapes_.empty(); }
  // Those that change the shape, or what matters of it near a place on it; none for other geometry.
  std::vector<int> columns_of(HXL3_g_node& shape, std::optional<double> near = {}) const;
  std::vector<int> all_columns() const;

  void follow() const;  // to the present places

 private:
  struct dependence {
    const HXL3_d_node* by;
    HXL3_subdiagram_geometry_entry* followed;
  };
  struct shape {
    HXL3_g_node* node;
    std::vector<dependence> dependences;
    std::vector<int> columns;  // of all that it follows
  };

  const shape* find(const HXL3_g_node& node) const;
  void add_columns(const dependence& each, std::vector<int>& columns) const;

  std::vector<shape> shapes_;  // each after those that it follows
  std::unordered_map<const HXL3_g_node*, std::size_t> numbers_;
};

// Has the application shape the geometry anew that follows others by one of these constraints.
void HXL3_update_dependent_geometries(std::span<HXL3_d_node* const> constraints);
