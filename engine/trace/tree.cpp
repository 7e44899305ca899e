// Writes a package and everything below it as an indented tree.

#include <algorithm>
#include <string>
#include <vector>

#include "engine/cones/cone.h"
#include "engine/constraints/check.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/constraints/group.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/host_functions.h"
#include "engine/host/settings.h"
#include "engine/package/package.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

namespace {

// Must equal the length of "+------", which replaces exactly one cell in `prefix`.
constexpr int cell = 7;  // the width of a level

// Never reset, so later trees show names too, even if they aren't appended.
bool with_names = false;  // set as soon as trees are appended to one file

std::string name_after(const char* separator, void* app) {
  return with_names && host::functions.name != nullptr && app != nullptr ? separator + host::name_of(app)
                                                                         : "";
}

// The text before a line of this depth. Flag k tells whether the ancestor at depth k + 2 is the last child.
std::string prefix(int depth, const int* last_child, bool is_child) {
  // At depth 4 the text has 28 characters. Bars may stand in columns 7 and 14, one for each
  // ancestor that has further siblings, and "+------" starts in column 21. The flag of the node
  // itself, at index depth - 2, isn't read here; callers use it for the lines below a node.
  std::string result(depth * cell, ' ');
  for (int i = 1; i < depth - 1; ++i)
    if (last_child[i - 1] == 0) result[i * cell] = '|';
  if (is_child) result.replace((depth - 1) * cell, cell, "+------");
  return result;
}

// The parts of composites and the copies of cones are shown only on request.
bool is_shown(eng_n* element) { return shows_parts() || element->de_type_extra_cone() == 0; }
// Constraints for which `non_de_type_fixe` is 0 must be sorted out first, because only the others
// may be cast to eng_d. The loop in `eng_s::trace` relies on this test for its own cast.
bool is_shown(eng_c* constraint) {
  if (constraint->non_de_type_fixe() == 0) return false;
  return shows_parts() || static_cast<eng_d*>(constraint)->is_leader() != 0;
}
// Stricter than `is_shown`, so the number in the heading can be smaller than the number of
// constraints written below it.
bool is_counted(eng_c* constraint) {
  return is_shown(constraint) &&
         (shows_parts() || constraint->de_type_extradimcone() == 0 || constraint->get_duplique() != nullptr);
}

// The literal is split after \xe9 in the second accented word on purpose: a hexadecimal escape
// takes all hexadecimal digits that follow, and the "a" of "aire" would become part of it.
void write_head(std::ostream& out) {
  const engine_tolerances t = tolerances();
  // Latin-1, like all texts of the traces.
  out << "\n"
         "ARBORESCENCE DU NOEUD A EVALUER :\n"
         "-------------------------------  \n"
         "\n"
         " Rappel des options possibles : \n"
         "\n"
         "   export SOLVER_OUT_CONC=yes   : concatenation des sorties\n"
         "   export SOLVER_TRACE_FILE=nomfic  : fichier de sortie pour arbre\n"
         "                                     (par defaut $HOME/arborescence)\n"
         "   export SOLVER_CONE_OFF=yes       : les cones ainsi que la structure interne\n"
         "                                      associe est presentee sous forme eclatee par les outils\n"
         "\n"
         "\n"
         "  export SOLVER_HXL_PLUS_PLUS_OFF=wxs: inhibition de la gestion eventuelle \n"
         "                                des distances plan-XXX en cas de surcontraintes\n"
         "\n"
         "  export SOLVER_CYL_AND_SPH_OF_HXL=wxs : les cylindres ou sphere eventuels sont \n"
         "                                traites par les memes type delements dans HXL3D\n"
         "                                sinon, les contraintes sont traduites sur leur axe ou centre\n"
         "\n"
         "\n"
         " tol\xe9rance lin\xe9"
         "aire  (tollin) : "
      << t.linear << "\n tol\xe9rance de boite  (tolbox) : " << t.size << "\n\n";
}

// --- Half spaces, alignment and orientation of a constraint, in an area of fixed width ---

class marker_area {
 public:
  void write(int column, const char* name, int value) {
    // Each value takes three characters, so a marker has the same width for -1, 0 and 1 and the
    // columns stay aligned. Any negative value counts as -1, any positive one as 1.
    const std::string marker = std::string(name) + (value < 0 ? "=-1" : value == 0 ? "= 0" : "= 1");
    text_.replace(column, marker.size(), marker);
  }
  const std::string& text() const { return text_; }

 private:
  // The replacement keeps this length as long as a marker ends inside it. The last one starts in
  // column 19 and takes four characters, so it ends well before 27.
  std::string text_ = std::string(27, ' ');
};

// The columns of the markers. Those for sides take five characters, as in "s1=-1", those for
// alignment four, as in "a=-1", so neighbours don't touch.
constexpr int first_side = 0, second_side = 7, first_alignment = 14, second_alignment = 19;

// Only an explicit anti-alignment gives -1 and only an unspecified one gives 0; any other value
// counts as aligned.
int alignment_of(eng_d* dimension) {
  const ZYR_ALIGNED aligned = dimension->get_aligned();
  return aligned == ZYR_ANTI_ALIGN ? -1 : aligned == ZYR_ALIGNMENT_NOT_SPECIFIED ? 0 : 1;
}
int orientation_of(eng_d* dimension) {
  const ZYR_orientation_cst orientation = dimension->get_orientation();
  return orientation == ZYR_ANY_ORIENTATION ? 0 : orientation == ZYR_ORIENTATION_ANTI_ALIGNED ? -1 : 1;
}

// One end of a constraint as the trace shows it. `text` has room for two letters and the
// terminator. A null `element` means that there is nothing to show.
struct traced_end {
  eng_n* element;
  ZYR_type_elem kind;
  char text[3];

  bool has_sides() const { return kind == ZYR_PLANE || is_round(kind) || kind == ZYR_CONE; }
  // A cylinder is placed by its axis, a sphere by its centre.
  bool is_point() const { return kind == ZYR_POINT || kind == ZYR_SPHERE; }
  bool is_line() const { return kind == ZYR_LINE || kind == ZYR_CYLINDER; }
};

// Writes the sides of a distance first, then at most one kind of marker for direction: "o" where a
// round element, a cone or a tangency is involved, else "a". The early returns leave their columns
// blank.
void mark_measured(marker_area& area, eng_d* dimension, ZYR_type_cst type, char variant, const traced_end& a,
                   const traced_end& b) {
  const bool is_converted = is_round(a.kind) || is_round(b.kind);
  const bool is_oriented = is_converted || a.kind == ZYR_CONE || b.kind == ZYR_CONE || type == ZYR_TANGENCY;
  if (type == ZYR_DISTANCE && (a.has_sides() || b.has_sides())) {
    const auto side = [dimension](eng_n* element) { return REFENGINE->get_space(dimension, element); };
    // Between a point and a plane, the point has no side, so s1 is that of the plane, whichever
    // end it is. Between two planes s1 belongs to the first, and s2 is added for the second.
    area.write(first_side, "s1", side(a.kind == ZYR_PLANE || is_oriented ? a.element : b.element));
    if (a.has_sides() && b.has_sides()) area.write(second_side, "s2", side(b.element));
  }

  // Points and spheres have no direction that could be aligned. Lines and cylinders are left out
  // only where no orientation applies.
  if (a.is_point() || b.is_point() || a.kind == ZYR_AXIS_SYSTEM || type == ZYR_ANGLE ||
      (!is_oriented && (a.is_line() || b.is_line())))
    return;
  if (is_converted) {
    area.write(first_alignment, "o", orientation_of(dimension));
    return;
  }
  // `get_sister` needs this variable for a further result, which isn't used here.
  eng_d* third = nullptr;
  // A blank variant means that no sister is looked up, so the second alignment column stays empty.
  eng_d* const sister = variant == ' ' ? nullptr : dimension->get_sister(third);
  const char* const name = is_oriented ? "o" : "a";
  // In variant 3 the orientation is stored with the sister. Without a sister, or when its
  // orientation isn't anti-aligned, the marker is 1 and never 0.
  if (variant == '3')
    area.write(first_alignment, name,
               sister != nullptr && sister->get_orientation() == ZYR_ORIENTATION_ANTI_ALIGNED ? -1 : 1);
  else
    area.write(first_alignment, name, alignment_of(dimension));
  if (sister != nullptr) area.write(second_alignment, "a", alignment_of(sister));
}

void mark_coincidence(marker_area& area, eng_d* dimension, const traced_end& a, const traced_end& b) {
  const bool are_lines = a.is_line() && b.is_line();
  // A line and a cylinder count as two lines here, since a cylinder is represented by its axis.
  // Two cones, two points or two axis systems get no marker, although their kinds are equal.
  if (are_lines ||
      (a.kind == b.kind && a.kind != ZYR_CONE && a.kind != ZYR_POINT && a.kind != ZYR_AXIS_SYSTEM)) {
    area.write(first_alignment, "a", alignment_of(dimension));
    return;
  }
  const auto is_sphere_or_cone = [](const traced_end& end) {
    return end.kind == ZYR_SPHERE || end.kind == ZYR_CONE;
  };
  if (!(a.kind == ZYR_CIRCLE && is_sphere_or_cone(b)) && !(b.kind == ZYR_CIRCLE && is_sphere_or_cone(a)))
    return;
  // The plane of the circle lies in front of the centre or apex, or behind it.
  eng_d* third = nullptr;
  eng_d* const sister = dimension->get_sister(third);
  if (sister == nullptr) return;
  ZYR_type_cst type;
  eng_n *first, *second;
  // The sister holds the plane, but it may be either end, so both are read and the one that is a
  // plane is asked for its side.
  sister->lread(type, first, second);
  const int side = REFENGINE->get_space(sister, first->identify() == ZYR_PLANE ? first : second);
  // The sign is turned round: side 1 is written as "o=-1", side -1 as "o= 1", and 0 stays 0.
  area.write(first_alignment, "o", side == 0 ? 0 : side == 1 ? -1 : 1);
}

std::string markers(eng_d* dimension, ZYR_type_cst type, char variant, const traced_end& a,
                    const traced_end& b) {
  // The area starts blank and is returned with its full width even without markers, so the columns
  // after it line up for all constraints.
  marker_area area;
  switch (type) {
    case ZYR_DISTANCE:
    case ZYR_ANGLE:
    case ZYR_TANGENCY: mark_measured(area, dimension, type, variant, a, b); break;
    case ZYR_COINCIDENCE: mark_coincidence(area, dimension, a, b); break;
    case ZYR_PERPENDICULARITY: break;
    default:
      if (a.kind != ZYR_POINT && b.kind != ZYR_POINT && a.kind != ZYR_AXIS_SYSTEM)
        area.write(first_alignment, "a", alignment_of(dimension));
  }
  return area.text();
}

// --- Constraints ---

bool is_group_satisfied(eng_d* dimension) {
  // When parts are hidden, only the leader is written, so its line must speak for the whole group:
  // one unsatisfied member turns OK into KO.
  eng_md* const group = dimension->defined_with();
  return is_satisfied(dimension) &&
         (shows_parts() || group == nullptr || std::ranges::all_of(group->list(), is_satisfied));
}

traced_end read_end(eng_n* element) {
  // A null element gives an empty end, which `write_constraint` takes as a reason to write
  // nothing.
  traced_end end{nullptr, ZYR_NO_ELEMENT, ""};
  if (element == nullptr) return end;
  element->type_for_trace(end.text, end.kind);
  end.element = element->for_trace();
  return end;
}

// Writes two lines, first the constraint with its markers, value and state, then the addresses of
// the host objects. `line` is a copy because a priority is written into it.
void write_constraint(std::ostream& out, eng_d* dimension, std::string line) {
  const auto [first, second] = selected_ends(dimension);
  char text[4] = "";
  ZYR_type_cst type = ZYR_NO_CONSTRAINT;
  dimension->type_for_trace(text, type);
  const traced_end a = read_end(first), b = read_end(second);
  // Nothing has been written yet, so a constraint without a type or with an end that can't be
  // shown leaves no partial line.
  if (type == ZYR_NO_CONSTRAINT || a.element == nullptr || b.element == nullptr) return;

  // Taken before the priority is entered, so the second line has the same indentation without the
  // digit.
  const std::string blank = line;
  // Only the last digit fits: priority 12 appears as 2. The line must have at least two
  // characters, which any prefix has, being at least one cell of seven long.
  if (const int priority = dimension->get_priority(); priority != 0)
    line[line.size() - 2] = static_cast<char>('0' + priority % 10);
  out << line << text << " " << a.text << a.element->getnumero() << "/" << b.text << b.element->getnumero()
      << " " << markers(dimension, type, text[2], a, b);

  const bool has_value = constraint_type::of(type).has_value;
  if (has_value) {
    eng_ln* const hinge = type == ZYR_ANGLE ? dimension->get_hinge() : nullptr;
    if (hinge != nullptr && hinge->getnumero() != 0) out << " hi= ln" << hinge->getnumero();
    // Fifteen digits show a value nearly exactly. The former precision is restored because the
    // same stream goes on to the next constraints.
    const auto precision = out.precision(15);
    out << "  v= " << dimension->value();
    out.precision(precision);
  }
  out << (type == ZYR_TANGENCY ? "       " : "   ") << (is_group_satisfied(dimension) ? "OK" : "KO")
      << (dimension->is_ignored() != 0 ? "    IG" : "      ") << " " << itoc(dimension->getid());
  if (!has_value && type != ZYR_TANGENCY) out << name_after(" ->", dimension->getAPP());
  out << '\n'
      << blank << "    (" << dimension->getAPP() << ", " << a.element->getAPP() << "-" << b.element->getAPP()
      << ")\n";
}

// --- Elements ---

// Gives the element the next free number.
template <typename Is_taken>
void number(eng_n* element, int& count, Is_taken is_taken) {
  // A number given earlier is kept, so repeated traces show the same numbers. `count` continues
  // from it: after an element with number 9, the search for the next new one starts at 10.
  if (element->getnumero() != 0) {
    count = element->getnumero();
    return;
  }
  // Asks the whole root and not just this tree, so numbers of elements outside the traced package
  // are respected too.
  do ++count;
  while (is_taken(REFENGINE->numberednode(count)));
  element->setnumero(count);
}

}  // namespace

// `count` is shared by the whole tree and carries the last number from one node to the next.
// `last_child` must hold `level` flags, the last one for this element.
void eng_n::trace(int level, int& count, int* last_child) {
  if (REFENGINE == nullptr || last_child == nullptr) return;  // null is only allowed for packages
  number(this, count, [this](eng_n* other) { return other != nullptr && other->identify() == identify(); });

  const int depth = level + 1;
  std::string line = prefix(depth, last_child, true);
  // The mark replaces a dash of the branch, as in "+----F-", so the width doesn't change.
  if (fixabsolute() != 0) line[line.size() - 2] = 'F';
  char kind[3] = "";
  type_into_char(kind);
  // Cuts the kind to two letters, the width that the indentation of the further values below
  // counts on.
  kind[2] = '\0';
  // `getbmat` may write at most nine values and returns how many there are.
  double values[9];
  const int n = getbmat(values);

  std::ofstream out = open_trace();
  out << line << kind << getnumero();
  // The short form has less precision and leaves out the name of the host object.
  if (use_only_one_line() != 0) {
    out.precision(5);
    for (int i = 0; i < n; ++i) out << "   " << values[i];
    out << '\n';
    return;
  }

  // The other values are written below the first ones.
  std::string further = prefix(depth, last_child, false);
  // The 5 stands for the two letters of the kind and the three spaces before the values. At depth
  // 2 with number 12, the further values start at 14 + 5 + 2 = 21, right below the first one.
  further.resize(cell * depth + 5 + std::to_string(getnumero()).size(), ' ');
  if (last_child[depth - 2] == 0) further[cell * (depth - 1)] = '+';
  out.precision(8);
  if (n >= 3) out << "   " << values[0] << " " << values[1] << " " << values[2];
  // Values are grouped in threes: nine give three lines, seven give two full lines and one single
  // value. A fourth value without a fifth and sixth gets a line of its own.
  if (n == 4) out << '\n' << further << values[3];
  if (n >= 6) out << '\n' << further << values[3] << " " << values[4] << " " << values[5];
  if (n >= 7) {
    out << '\n' << further;
    for (int i = 6; i < n; ++i) out << values[i] << " ";
  }
  out << name_after(" -> ", getAPP()) << '\n';
}

// A level of 0 or less starts a tree, and then `last_child` may be null. Level -1 forces a new
// file even when traces are off, and level -2 leaves the file in use at the end. Positive levels
// come from the recursion.
void eng_s::trace(int level, int& count, int* last_child) {
  constexpr int deepest = 100;  // limits the recursion, and deeper levels are unreadable
  if (REFENGINE == nullptr || level > deepest) return;
  if (level <= 0) {
    if (level == -1) forget_trace_file();
    if (fichier_trace(level == -1 ? -1 : 0) == 0) return;
    const bool appends = says_yes(TRACE_CONCATENE);
    with_names = with_names || appends;
    // This stream is closed at the end of the block, so the head is in the file before the lines
    // below are appended through other streams.
    std::ofstream out = appends ? open_trace() : open_trace(std::ios::trunc);
    write_head(out);
  }
  // Packages are stricter than elements: a number held by any node, whatever its kind, is skipped.
  number(this, count, [](eng_n* other) { return other != nullptr; });

  const int depth = std::max(level, 0) + 1;
  std::string line = prefix(depth, last_child, depth > 1);
  const int fix_priority = rivet() == nullptr ? 0 : rivet()->get_priority();
  constexpr int strong = 9;
  // Replaces the last character of the prefix: 'x' from priority 9 on, '*' for a weaker fixing.
  if (is_specified_fixed() != 0) line.back() = fix_priority >= strong ? 'x' : '*';
  line += "P" + std::to_string(getnumero());
  if (is_temporary() != 0) {
    line += " (for over-constraining distance)";
  } else {
    line += (is_sequential() != 0 ? " S" : "  ") + name_after("    ", getAPP());
    // A priority of 9 or more implies that `rivet()` isn't null, because null was read as 0 above.
    if (fix_priority >= strong)
      line += std::to_string(fix_priority) + (rivet()->was_forced() != 0 ? "  IG" : "");
  }
  // The temporary stream is closed at once. The children open the file themselves, so an open
  // stream with buffered text would put this line after theirs.
  open_trace() << line << '\n';

  const std::vector<eng_n*>& elements = elements_of(this);
  // Searched from the end, so `last.base()` points just behind the last visible child. Hidden
  // children after it don't matter; without this, a bar would lead down to nothing.
  const auto last = std::find_if(elements.rbegin(), elements.rend(),
                                 [](eng_n* element) { return element != nullptr && is_shown(element); });
  // Copies the flags of the ancestors and adds one for the children. They are `depth` flags in
  // all, which is what a child at level `depth` reads.
  std::vector<int> flags(last_child, last_child + depth - 1);
  flags.push_back(0);
  for (auto each = elements.begin(); each != elements.end(); ++each) {
    // If no child is visible, `last.base()` is the beginning and this is never true.
    if (each + 1 == last.base()) flags.back() = 1;
    if (*each != nullptr) (*each)->trace(depth, count, flags.data());
  }

  // Opened only now, after all children have closed their streams, so that the constraints follow
  // the elements.
  std::ofstream out = open_trace();
  line = prefix(depth, last_child, false);
  // Continues the branch to the next sibling of this package past its constraints. `prefix` draws
  // only the bars of the ancestors.
  if (depth > 1 && last_child[depth - 2] == 0) line[(depth - 1) * cell] = '|';
  const std::vector<eng_c*>& constraints = constraints_of(this);
  if (!constraints.empty()) {
    out << line << "contraintes : " << std::ranges::count_if(constraints, is_counted) << '\n';
    int id = 0;
    for (eng_c* each : constraints) {
      // Hidden constraints get an id too, so the ids don't depend on whether parts are shown. Ids
      // given before are kept and don't advance the counter.
      if (each->getid() == 0) each->setid(++id);
      if (is_shown(each)) write_constraint(out, static_cast<eng_d*>(each), line);
    }
  }
  out << line << '\n';
  // Only the outermost package ends the file. Doing so in a nested one would send the rest of the
  // tree elsewhere.
  if (depth == 1 && level != -2) finish_trace_file();
}

// A composite is normally a single line, like an element. As the start of a trace it must be
// written as a package, since only that version opens the file, writes the head and accepts null
// flags.
void eng_cd::trace(int level, int& count, int* last_child) {
  if (shows_parts() || level <= 0)
    eng_s::trace(level, count, last_child);
  else
    eng_n::trace(level, count, last_child);
}

void extracone::trace(int level, int& count, int* last_child) {
  if (shows_parts())
    eng_s::trace(level, count, last_child);
  else
    --count;
}
