#pragma once

#include <vector>

// Places on a line, linked by lengths that can each count forwards or backwards. Around a loop of links the
// lengths come to nothing: 2, 3 and 1 do when the 3 counts backwards. It finds the signs by which all loops
// close, and stays as near as it can to the present ones. With a period the places lie on a circle, and the
// lengths are angles.
class HXL3_loops_of_places {
 public:
  explicit HXL3_loops_of_places(double period = 0.0) : period_(period) {}

  static constexpr int known = 0;  // the choice of lengths whose signs are known
  int add_place();
  // Something that decides about signs, of one length or of several.
  int add_choice();

  // Links have numbers, from 0. The length has the sign that it would have now; at present the two places are
  // this far apart.
  void link(int from, int to, int choice, double length, double present);
  // The last link may be left out where others say the same.
  void make_optional() { links_.back().is_optional = true; }

  // Loops that can't close with any signs don't count. Where no way is found, nothing is turned round.
  void close();
  bool is_turned(int choice) const { return is_turned_[choice]; }

  struct term {
    int choice;
    double length;
  };
  struct loop {
    std::vector<term> terms;  // one for each choice
    int last;                 // the link that closes it, optional if there is such a one
  };
  // Enough of them for all others to close when these do.
  const std::vector<loop>& loops() const { return loops_; }
  bool closes(const loop& asked) const;

 private:
  struct place_link {
    int from, to;
    term along;
    bool is_optional = false;
  };
  struct arrival {
    int link = -1;  // -1 at the start
    int depth = -1;
  };

  int far_end(int link, int near) const {
    return links_[link].from == near ? links_[link].to : links_[link].from;
  }
  std::vector<arrival> span() const;
  void find_loops();

  const double period_;
  std::vector<place_link> links_;
  std::vector<std::vector<int>> links_at_;  // each place
  std::vector<double> costs_ = {0.0};       // of turning each choice round
  std::vector<bool> is_turned_ = {false};
  std::vector<loop> loops_;
};
