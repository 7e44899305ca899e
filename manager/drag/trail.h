#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "foundation/undoable_transform.h"

struct HXL3_linked_bodies;
class HXL3_variable_g_node;

// Where a hand has been since a drag began, and where everything was then. Led back along its way, all
// returns as it came, though other places may be as good; also from where the hand was out of reach.
class HXL3_drag_trail {
 public:
  using hand = std::vector<HXL3_vec_3d>;  // points that move with it
  using numbers = std::span<HXL3_variable_g_node* const>;
  static constexpr double clearly_nearer = 0.75;  // so much of a distance: that is worth a long way

  bool is_empty() const { return places_.empty(); }
  // It has led them there, but for so much.
  void lead_to(hand now, double left, const HXL3_linked_bodies& moving, numbers tied);
  // The hand goes on from there. If it takes back its way, all go back to an earlier place first, but for
  // one from which they had jumped.
  void go_on(const hand& now, const HXL3_linked_bodies& moving, numbers tied, double size);
  // Whether it has led them clearly nearer to there before than they are now, left so far away.
  bool has_led_nearer(const hand& now, double left) const;
  // A part of the way back to that place. Answers how far it leaves them, or none where no way leads back.
  std::optional<double> go_back(const hand& now, const HXL3_linked_bodies& moving, double size);

  double way() const { return way_; }      // that it has gone by that
  bool leads_home(const hand& now) const;  // by that, closer to where the drag began
  // That this leads any body in a mechanism of that size: a stretched arm bends by the root of it. What goes
  // farther jumps.
  double longest_way(double size) const;
  // What is at its end and reaches across all of them swings off it twice as quickly as a stretched arm.
  double longest_swing(double size) const { return 2.0 * longest_way(size); }
  // Of a body, from where it is to where it was when the drag began.
  HXL3_transform_3d way_home(std::size_t i, const HXL3_g_node& body) const {
    return i < places_.front().changes.size() ? places_.front().way_to(i, body).motion : HXL3_transform_3d();
  }
  double left() const { return left_; }  // where it has come from
  bool has_stood() const;                // by the last step, though the hand has moved
  double way_from_last(const HXL3_linked_bodies& moving) const { return places_.back().greatest_way(moving); }

 private:
  struct place {
    hand at = {};
    double left = 0.0;
    std::vector<double> values = {};                 // of the numbers
    std::vector<HXL3_geometry_change> changes = {};  // of the moving bodies since the drag began

    double left_at(const hand& now) const;           // at most, for a hand that is there
    void take_in(const HXL3_linked_bodies& moving);  // who joins in later has stood still until then
    HXL3_geometry_change way_to(std::size_t i, const HXL3_g_node& body) const;  // from where it is
    double greatest_way(const HXL3_linked_bodies& moving) const;                // of any point
    void put_back(const HXL3_linked_bodies& moving, numbers tied) const;
  };

  // The greatest way of any point.
  static double way_between(const place& a, const place& b, const HXL3_linked_bodies& moving);
  std::vector<place>::const_iterator nearest_to(const hand& now) const;
  void forget_last(std::size_t count) { places_.erase(places_.end() - count, places_.end()); }
  void start_from_last(const hand& now);
  void thin_out();

  std::vector<place> places_;
  double way_ = 0.0, left_ = 0.0;
  std::size_t taken_back_ = 0;  // of the places, by the present step
};
