#pragma once

// Changes that may save a failed solve. A package keeps those that helped, and takes them back afterwards.

#include <vector>

#include "engine/host.h"

enum record_kind : int { CONVERTS_DISTANCES = 1, RELEASES = 3 };

class criteria {
 public:
  criteria(eng_s* package, record_kind kind) : package_(package), kind_(kind) {}
  virtual ~criteria() = default;
  criteria(const criteria&) = delete;
  criteria& operator=(const criteria&) = delete;

  eng_s* package() const { return package_; }
  record_kind kind() const { return kind_; }
  bool is_applied() const { return is_applied_; }

  virtual bool retry() = 0;            // tries to change something; answers whether it did
  virtual bool apply(int level) = 0;   // 1 makes the change again, 0 takes it back; answers whether it did
  virtual void cancel() { apply(0); }  // for good
  virtual bool single_unverified() const { return false; }  // it has only released a fix constraint
  virtual bool releases_anew() const { return false; }      // what the last solve has still met

 protected:
  bool is_applied_ = false;

 private:
  eng_s* package_;
  record_kind kind_;
};

// Distances from planes become coincidences with planes further on.
class modif_distances : public criteria {
 public:
  explicit modif_distances(eng_s* package) : criteria(package, CONVERTS_DISTANCES) {}
  bool retry() override;
  bool apply(int level) override;
};

// Of constraints that contradict each other: the one that matters least. Where it doesn't hold, all go with
// it that matter as little and don't hold either: they may contradict themselves in several places.
std::vector<eng_c*> least_important(const std::vector<eng_c*>& contradicting);

// Those that the last solve has released, and that still don't hold.
std::vector<eng_c*> still_failing(const std::vector<eng_c*>& constraints);

// A constraint leaves the package.
class modif_release : public criteria {
 public:
  modif_release(eng_s* package, eng_c* released) : criteria(package, RELEASES), released_(released) {}
  bool retry() override;
  bool apply(int level) override;
  void cancel() override;
  bool single_unverified() const override { return released_->non_de_type_fixe() == 0; }
  bool releases_anew() const override { return releases_anew_; }
  eng_c* released() const { return released_; }

 private:
  eng_c* released_;
  bool releases_anew_ = false;
};
