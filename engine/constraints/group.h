#pragma once

#include <vector>

#include "engine/host.h"

// The dimensions into which one constraint of the user was split. The first one is the leader. A group itself
// is in no package. It is deleted with its last member.
class eng_md : public eng_d {
 public:
  eng_md(int n, eng_d** members);
  ~eng_md() override;

  ZYR_type_cst type() override;
  ZYR_type_cst get_UserType() override;
  g_node* reference_activement(eng_n* element) override;
  int de_type_extradimcone() override;
  int de_type_eng_md() override;
  int is_activated_in_HXL() override;
  ZYR_dim_status get_status() override;
  int get_priority() override;
  void set_ignored() override;  // except the leader
  void unset_ignored() override;
  int isnotchecked(double& value, double& measured, int& direction, int& side, int& converted) override;

  // Null removes the old member. Returns 1 when that was the last one.
  virtual int replace_member(eng_d* old, eng_d* next);
  virtual eng_d** members(int& n);

  const std::vector<eng_d*>& list() const { return members_; }

 private:
  std::vector<eng_d*> members_;
};

// Does nothing for fewer than two members.
void make_group(std::vector<eng_d*> members);
void leave_group(eng_d* dimension);
