// Two boxes on a table. HXL3 places them, and keeps them together while one of them is dragged.

#include <engine/host.h>

#include <cstdio>
#include <initializer_list>

struct part {  // an object of the application
  const char* name;
  double corner[3];
  eng_s body{this, M3D, nullptr, 0};
};

void move(double (*matrix)[4], void* object) {
  part& moved = *static_cast<part*>(object);
  ProductM(1, moved.corner, matrix);
  std::printf("  the %s goes to (%.0f, %.0f, %.0f)\n", moved.name, moved.corner[0], moved.corner[1],
              moved.corner[2]);
}

void put(eng_n& element, eng_s& package) {
  package.defgeom(1, &element, 0);
  element.getinv(&package);
}

int main() {
  eng_a root(0.001, 1000, 1);  // the tolerance and the size of the model
  setREFENGINE(&root);
  setMODE_SOLVE(1);  // report each part once
  EngineTransform(move);

  part table{"table", {0, 0, 70}}, lower{"lower box", {40, 20, 90}}, upper{"upper box", {60, 70, 200}};
  eng_s assembly(nullptr, M3D, nullptr, 0);
  for (part* each : {&table, &lower, &upper}) put(each->body, assembly);
  table.body.specify_fix();

  // The planes on which the parts meet. Normals point out of the part.
  double up[] = {0, 0, 1}, down[] = {0, 0, -1}, left[] = {-1, 0, 0}, lid[] = {40, 20, 120};
  eng_pl table_top(nullptr, table.corner, up), lower_top(nullptr, lid, up);
  eng_pl lower_bottom(nullptr, lower.corner, down), lower_side(nullptr, lower.corner, left);
  eng_pl upper_bottom(nullptr, upper.corner, down), upper_side(nullptr, upper.corner, left);
  put(table_top, table.body);
  for (eng_pl* each : {&lower_top, &lower_bottom, &lower_side}) put(*each, lower.body);
  for (eng_pl* each : {&upper_bottom, &upper_side}) put(*each, upper.body);

  eng_d stands(nullptr, ZYR_CODE_COINCIDENCE, &table_top, &lower_bottom);
  eng_d is_stacked(nullptr, ZYR_CODE_COINCIDENCE, &lower_top, &upper_bottom);
  eng_d is_set_back(nullptr, ZYR_CODE_DISTANCE, &lower_side, &upper_side);
  is_set_back.value(5);
  eng_c* constraints[] = {&stands, &is_stacked, &is_set_back};
  assembly.defcst(1, 3, constraints);

  std::puts("Solved:");
  int stop;
  delete assembly.solve(stop);

  std::puts("Pushed to the right, in two steps:");
  eng_n* pushed[] = {&lower.body};
  eng_n** list = pushed;
  setPAQUET_A_DRAGGER(&assembly);
  setELEM_A_DRAGGER(list, 1);
  root.init_matrices();
  double step[] = {1, 0, 0, 10, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  for (int i = 0; i < 2; ++i) {
    root.set_matrice_draggante(step);
    delete assembly.solve(stop);
  }
  assembly.remise_a_jour(1);
  setPAQUET_A_DRAGGER(nullptr);
}
