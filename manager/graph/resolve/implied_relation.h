#pragma once

#include <cstdint>

#include "search/trees.h"

// That two axes or curves meet, or that a point lies on a surface: a relation between two geometries which
// follows from constraints to others.
class HXL3_implied_relation {
 public:
  virtual ~HXL3_implied_relation() = default;
  HXL3_implied_relation(const HXL3_implied_relation&) = delete;
  HXL3_implied_relation& operator=(const HXL3_implied_relation&) = delete;

  // Nobody says so yet, and it isn't known in another way.
  bool is_missing();
  // The constraint that said so and was dropped, if any.
  // Whether constraints to others imply it for this pair. What they say by way of the pivot doesn't count.
  virtual bool is_implied(HXL3_g_node& a, HXL3_g_node& b) const = 0;

 protected:
  // A geometry with all that constraints make identical to it.
  struct end {
    explicit end(HXL3_g_node& g) : node(&g) { group.grow(g); }
    // Of the constraints that lead out; the pending ones say something too.
    template <typename Test>
    bool any(Test test) const {
      for (const HXL3_ptr_array<HXL3_h_node>* halves : {&group.open_list, &group.pending_list})
        for (const HXL3_h_node* half : *halves)
          if (test(half->d_node(), *half->partner()->owner())) return true;
      return false;
    }

    HXL3_g_node* node;
    HXL3_identity_tree group;
  };

  HXL3_implied_relation(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b, HXL3_g_node* pivot);

  virtual bool is_said() const;
  virtual bool is_known() const = 0;  // by constraints to fixed geometry
  bool is_pivot(const HXL3_g_node& node) const;

  const std::int32_t type_;
  const end first_, second_;
  const end *a_, *b_;  // only the second may be held by known geometry
  HXL3_g_node* const pivot_;
};

class HXL3_implied_meeting : public HXL3_implied_relation {
 public:
  // HXL3_MEETING of axes, or HXL3_BOUNDARY_MEETING of curves.
  HXL3_implied_meeting(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b, HXL3_g_node* pivot = nullptr)
      : HXL3_implied_relation(type, a, b, pivot) {}
  bool is_implied(HXL3_g_node& a, HXL3_g_node& b) const override;

 private:
  bool is_said() const override;
  bool is_known() const override;
  bool is_implied_by_sets(const HXL3_g_node& a, const HXL3_g_node& b) const;
};

class HXL3_implied_incidence : public HXL3_implied_relation {
 public:
  // Of a point, or the centre of a sphere, on a surface.
  HXL3_implied_incidence(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b, HXL3_g_node* pivot = nullptr)
      : HXL3_implied_relation(type, a, b, pivot) {}
  bool is_implied(HXL3_g_node& a, HXL3_g_node& b) const override;

 private:
  struct point_and_surface;

  bool is_known() const override;
  template <typename Locate>
  bool follows_from_known(const point_and_surface& pair, Locate locate) const;
  bool joins_curve(const HXL3_d_node& d, const HXL3_g_node& far) const;
  bool is_reached_from(HXL3_g_node& line, const HXL3_g_node& surface) const;
};
