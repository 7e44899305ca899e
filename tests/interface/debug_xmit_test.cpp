/*
 * Writes models with HXL3_debug_xmit and checks the text that results. The reader splits a file
 * into records at its CLASS lines, and records refer to each other by numeric tags. Some tests
 * compare single fields, while the largest rebuilds a model from the records alone and expects it
 * to evaluate to the same positions as the original. Rebuilding follows the dependencies: geometry
 * first, then sets, dimensions and finally equations, each looked up by the tags of what came
 * before.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "application/application.h"

namespace {

using in_memory::geometry;

// Each test gets a file named after itself, so tests that run at the same time don't overwrite
// each other's output. It can only be called while a test is running, as there is no current test
// otherwise.
std::string path_of_test() {
  return testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() + ".xmt";
}

// Keeps the lines as they were read and interprets them only on request, so one type serves every
// class of record.
struct record {
  std::string name;
  int tag = 0;
  std::vector<std::string> lines;

  // A name with nothing after it counts as absent, but a value of 0 counts as present.
  bool has(const std::string& field) const { return !text(field).empty(); }
  // Gives the rest of the first line with this name, including any trailing space. The space after
  // the name keeps VALUE from matching VALUES, but a name of several words has to be given in
  // full: FEND_1 alone would match the line of FEND_1 TAG and return the word TAG as well.
  std::string text(const std::string& field) const {
    for (const std::string& line : lines)
      if (line.starts_with(field + ' ')) return line.substr(field.size() + 1);
    return {};
  }
  // Stops at the first word that isn't a number and gives an empty list if the field is absent.
  std::vector<double> numbers(const std::string& field) const {
    std::istringstream values(text(field));
    return {std::istream_iterator<double>(values), {}};
  }
  // Throws if the field is missing, which ends the test instead of continuing with an invented
  // value.
  double number(const std::string& field) const { return numbers(field).at(0); }
  // An absent reference becomes 0.
  int reference(const std::string& field) const { return has(field) ? static_cast<int>(number(field)) : 0; }
  vec vector(const std::string& field) const {
    const std::vector<double> v = numbers(field);
    return {v.at(0), v.at(1), v.at(2)};
  }
  // The values after a name, up to an empty line.
  std::vector<double> list(const std::string& title) const {
    // The title line ends in a space, and the line that ends the list consists of a single space.
    // If the title isn't found, the loop doesn't start and the list is empty.
    std::vector<double> values;
    auto line = std::ranges::find(lines, title + ' ');
    while (line != lines.end() && ++line != lines.end() && *line != " ") {
      std::istringstream more(*line);
      values.insert(values.end(), std::istream_iterator<double>(more), {});
    }
    return values;
  }
};

// A file that can't be opened gives no records. Lines before the first CLASS are dropped, as are
// comments with #, but lines with only a space are kept because they end lists.
std::vector<record> read(const std::string& path) {
  std::vector<record> records;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    std::string word;
    // The left side of >> is evaluated first, so the new record exists before its tag is read into
    // the last one.
    if (words >> word && word == "CLASS")
      words >> records.emplace_back().name >> records.back().tag;
    else if (!records.empty() && !line.starts_with('#'))
      records.back().lines.push_back(line);
  }
  return records;
}

// Rebuilds the model of a file, in the order in which it was created.
class model_of_file {
 public:
  model_of_file(application& app, const std::vector<record>& records) : app_(app) {
    // Stores addresses of the caller's records, which therefore must not move or disappear while
    // the constructor runs.
    for (const record& each : records) by_tag_[each.tag] = &each;
    // The map sorts by creation number, whatever the order in the file. A spline needs its control
    // points to exist already, and creation order ensures this.
    std::map<int, const record*> in_order;
    for (const record& each : records)
      if (each.has("FDEBUG_CREATION_NUMBER") && each.name != "SET")
        in_order[each.reference("FDEBUG_CREATION_NUMBER")] = &each;
    for (const auto& [number, each] : in_order) add_geometry(*each);
    // Members are looked up among the finished geometry, so sets have to wait for all of it. Each
    // starts empty and is filled one member at a time.
    for (const record& each : records) {
      if (each.name != "SET") continue;
      geometry* set = app_.set({});
      for (const double member : each.numbers("MEMBER TAGS"))
        app_.move_to_set(by_reference_.at(int(member)), set);
    }
    // Only records that refer to a dimension have this field. They need both of their ends, and
    // perhaps an axis, from the steps before.
    for (const record& each : records)
      if (each.has("FDIMENSION TAG")) add_dimension(each);
    for (const record& each : records)
      if (each.name == "EQUATION") {
        std::vector<in_memory::term> terms;
        // Terms come in pairs of a factor and the tag of a dimension, so the step is 2. Equations
        // come last because the dimensions must exist before their values can be used as
        // variables.
        const std::vector<double> values = each.numbers("TERMS");
        for (std::size_t i = 0; i + 1 < values.size(); i += 2)
          terms.push_back({values[i], app_.value_of(dimensions_.at(int(values[i + 1])))});
        app_.linear(terms, each.number("FCONST"));
      }
  }

  // Throws for a record that wasn't rebuilt as geometry, such as a set or a shape that another
  // record refers to.
  geometry& made_from(const record& each) const { return *by_reference_.at(each.tag); }

 private:
  void add_geometry(const record& work) {
    // A geometry's record holds only a tag for its shape. The coordinates are in the record with
    // that tag.
    const auto shape = [&](const char* field) -> const record& { return *by_tag_.at(work.reference(field)); };
    geometry* made = nullptr;
    if (work.name == "VERTEX") {
      made = app_.point(shape("FMY_POINT TAG").vector("FVALUE"));
    } else if (work.name == "BOUNDED_LINE") {
      const record& line = shape("FMY_LINE TAG");
      made = app_.line(line.vector("FBASE_POINT"), line.vector("FDIRECTION"));
    } else if (work.name == "WORK_PLANE") {
      const record& plane = shape("FMY_PLANE TAG");
      made = app_.plane(plane.vector("FBASE_POINT"), plane.vector("FNORMAL"));
    } else if (work.name == "WORK_SPHERE") {
      const record& sphere = shape("FMY_SPHERE TAG");
      made = app_.sphere(sphere.vector("FCENTRE"), sphere.number("FRADIUS"));
    } else if (work.name == "WORK_CYLINDER") {
      const record& cylinder = shape("FMY_CYLINDER TAG");
      made =
          app_.cylinder(cylinder.vector("FBASE_POINT"), cylinder.vector("FAXIS"), cylinder.number("FRADIUS"));
    } else if (work.name == "SPLINE_CV") {
      const record& spline = shape("FSPLINE_CURVE TAG");
      // The control points are geometry that was rebuilt earlier, so the spline refers to the same
      // points as the rest of the model and moves with them.
      in_memory::spline description{.degree = int(spline.number("DEGREE")),
                                    .knots = spline.list("KNOT_VECTOR")};
      for (const double tag : work.list("CONTROL VERTICES"))
        description.nodes.push_back(by_reference_.at(int(tag)));
      // The comparison includes the trailing space that the file has after the value.
      description.is_flexible = spline.text("RIGIDITY") == "HXL3_BS_FLEXIBLE ";
      made = app_.spline(description);
    }
    // Stops at a class that isn't handled above. It returns from this method only, so the
    // remaining records are still tried.
    ASSERT_TRUE(made) << work.name;
    if (work.number("FIXED") == 1) app_.fixed(made);
    by_reference_[work.tag] = made;
  }

  void add_dimension(const record& work) {
    // Type and value are in a record of their own, while the record passed in has the ends, the
    // alignment and the places on them.
    const record& asked = *by_tag_.at(work.reference("FDIMENSION TAG"));
    const auto type = static_cast<HXL3_d_type>(asked.number("TYPE"));
    geometry* first = by_reference_.at(work.reference("FEND_1 TAG"));
    // A radius has one end, so this returns before the second one is looked up.
    if (type == HXL3_RADIUS) {
      dimensions_[work.tag] = app_.radius(first, asked.number("VALUE"));
      return;
    }
    // Every dimension with two ends starts as a distance and then receives its real type, so
    // angles and coincidences need no branches of their own.
    auto* made = app_.distance(first, by_reference_.at(work.reference("FEND_2 TAG")), asked.number("VALUE"));
    made->type = type;
    if (work.has("FALIGNMENT")) made->aligned(static_cast<HXL3_alignment>(work.number("FALIGNMENT")));
    if (work.has("FANGLE_AXIS TAG")) made->about(by_reference_.at(work.reference("FANGLE_AXIS TAG")));
    int end_number = 0;
    // The fields of the two ends differ only by a final 1 or 2. The place of an end is two
    // references away: HP_DATA1 TAG leads to a record whose FH_POINT TAG leads to the coordinates.
    // The parameter is read only if the file has one.
    for (in_memory::dimension_end* end : {&made->first, &made->second}) {
      const std::string number = std::to_string(++end_number);
      if (work.has("FRUSTUM_DIMENSION_POINT" + number))
        end->meets = static_cast<HXL3_help_points>(work.number("FRUSTUM_DIMENSION_POINT" + number));
      if (!work.has("HP_DATA" + number + " TAG")) continue;
      const record& place = *by_tag_.at(work.reference("HP_DATA" + number + " TAG"));
      const record& point = *by_tag_.at(place.reference("FH_POINT TAG"));
      end->point = point.vector("FVEC");
      if (point.has("FUPARAMETER")) end->u = point.number("FUPARAMETER");
    }
    dimensions_[work.tag] = made;
  }

  application& app_;
  // Contains every record, including shapes and places, whereas the next two maps contain only
  // what was rebuilt, under the tag of the record it came from.
  std::map<int, const record*> by_tag_;
  std::map<int, geometry*> by_reference_;
  std::map<int, in_memory::dimension*> dimensions_;
};

// A door with its frame, a sphere as its handle, and a spline curve.
struct door {
  // Declared first because the initializers below use it, and destroyed last for the same reason.
  application app;
  geometry* wall = app.fixed(app.plane({0, 0, 0}, {0, 1, 0}));
  geometry* hinge = app.fixed(app.line({0, 0, 0}, {0, 0, 1}));
  geometry* leaf = app.plane({0, 0.1, 0}, {-0.1, 1, 0});
  geometry* edge = app.line({0, 0.1, 0}, {0.1, 0.01, 1});
  geometry* handle = app.point({7, 0.2, 3});
  geometry* ball = app.sphere({5, 5, 5}, 1);
  std::vector<geometry*> knots{app.fixed(app.point({0, 0, 9})), app.point({1, 1, 9}), app.point({2, 1, 9}),
                               app.point({3, 0, 9})};
  // The spline is flexible and only its first control point is fixed, so the other three can move
  // to bend it.
  geometry* cord = app.spline({.nodes = knots, .is_flexible = true});

  door() {
    app.set({leaf, edge, handle});
    app.coincident(edge, hinge)->aligned();
    app.angle(wall, leaf, 0.7)->about(hinge);
    app.distance(edge, app.fixed(app.point({0, 0, 0})), 0);
    app.distance(handle, app.fixed(app.plane({0, 0, 0}, {0, 0, 1})), 4);
    app.coincident(ball, handle);
    auto* size = app.radius(ball, 1);
    auto* gap = app.distance(knots[3], handle, 2);
    // At the starting values this is 1 - 0.5 * 2 + 0.25 = 0.25 and not zero, so the radius or the
    // distance has to change. A radius of 0.75 with a distance of 2 would satisfy it, for example.
    app.linear({{1, app.value_of(size)}, {-0.5, app.value_of(gap)}}, 0.25);
    // The cord starts at height 9 and this fixed point is at height 8, so the cord has to bend to
    // pass through it.
    app.coincident(app.fixed(app.point({1.5, 0.5, 8})), cord)->to_parameter(cord, 0.5);
  }
};

TEST(debug_xmit, contains_the_whole_model) {
  const std::string path = path_of_test();
  door original;
  // Written before any evaluation, so the file has the starting positions and both models are
  // solved from the same state.
  ASSERT_TRUE(HXL3_debug_xmit(original.app.system(), path.c_str(), 5));
  const std::vector<record> records = read(path);
  application again;
  const model_of_file rebuilt(again, records);
  original.app.evaluate();
  again.evaluate();
  EXPECT_TRUE(original.app.satisfied());
  EXPECT_TRUE(again.satisfied());

  // The file identifies each geometry by its application pointer.
  for (const record& each : records) {
    if (!each.has("FDEBUG_CREATION_NUMBER") || each.name == "SET") continue;
    void* pointer = nullptr;
    // The doubled percent sign matches the one in the label, and the pointer follows it. This
    // works because the original model is still alive in the same process.
    std::sscanf(each.text("USER_LABEL").c_str(), "%%%p", &pointer);
    const auto& before = *static_cast<geometry*>(pointer);
    const geometry& after = rebuilt.made_from(each);
    EXPECT_LT(length(before.at - after.at), 1e-6) << each.name;
    EXPECT_LT(length(before.along - after.along), 1e-6) << each.name;
    EXPECT_EQ(before.status, after.status) << each.name;
  }
  std::filesystem::remove(path);
}

// Ellipses, sweeps and other geometry that the door doesn't have.
TEST(debug_xmit, samples_curves_and_surfaces) {
  const std::string path = path_of_test();
  application app;
  // The curve is |t - 1|, with a corner at t = 1 where the slope jumps from -1 to 1. The corner is
  // declared with the limits 0 and 4.
  auto* curve = app.curve(
      [](double t) {
        return in_memory::curve_point{{t, std::abs(t - 1), 0}, {1, t < 1 ? -1.0 : 1.0, 0}, {}};
      },
      {0, 4, false, {1}});
  // The point lies on the curve at t = 3, as |3 - 1| = 2. This is the one help parameter expected
  // below.
  app.coincident(app.point({3, 2, 0}), curve)->to_parameter(curve, 3);
  app.surface([](double u, double v) {
    return in_memory::surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  });
  app.sweep(in_memory::along_x, {0, 0, 1});
  app.torus({}, {0, 0, 1}, 5, 1);
  app.cone({}, {0, 0, 1}, 1, 0.3);
  app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 3, 2);
  ASSERT_TRUE(HXL3_debug_xmit(app.system(), path.c_str(), 4));
  std::map<std::string, record> by_name;
  // Keeps only the first record of each class, which is enough for classes that occur once. The
  // curve is therefore searched for by its upper limit of 4 instead.
  for (const record& each : read(path)) by_name.emplace(each.name, each);
  const std::vector<record> records = read(path);
  const record& of_curve = *std::ranges::find_if(records, [](const record& each) {
    return each.has("MAX PARAMETER") && each.number("MAX PARAMETER") == 4;
  });
  EXPECT_EQ(of_curve.number("NO OF DISCONS"), 1);
  EXPECT_EQ(of_curve.number("NO OF HELP PARAMS"), 1);
  // Level 4 divides the range from 0 to 4 into four steps with samples at 0, 1, 2, 3 and 4. The
  // one at 1 is the corner, which leaves four. The surface has five samples in each direction,
  // hence 25.
  EXPECT_EQ(of_curve.number("NO OF POINTS"), 4) << "the sample at the corner is written separately";
  EXPECT_EQ(by_name.at("DEBUG_PSURF").number("NO OF POINTS"), 25);
  EXPECT_EQ(by_name.at("TORUS").number("FMINOR_RADIUS"), 1);
  EXPECT_EQ(by_name.at("ELLIPSE").number("FMAJOR_RADIUS"), 3);
  for (const char* name : {"WORK_SWEEP", "WORK_CONE", "DEBUG_PCURVE"})
    EXPECT_TRUE(by_name.contains(name)) << name;
  std::filesystem::remove(path);
}

// Also an unspecified alignment, but none for directions that aren't parallel.
TEST(debug_xmit, contains_alignments) {
  const std::string path = path_of_test();
  application app;
  auto *floor = app.plane({}, {0, 0, 1}), *ceiling = app.plane({0, 0, 3}, {0, 0, 1});
  app.parallel(floor, ceiling);
  app.coincident(app.line({}, {0, 0, 1}), app.line({1, 0, 0}, {0, 0, 1}))->aligned();
  app.distance(app.point({1, 2, 3}), floor, 3);
  ASSERT_TRUE(HXL3_debug_xmit(app.system(), path.c_str(), 0));
  std::vector<int> senses;
  // Uses -1 for a dimension without the field, which tells it apart from an alignment written as
  // 0.
  for (const record& each : read(path))
    if (each.has("FEND_2 TAG"))
      senses.push_back(each.has("FALIGNMENT") ? int(each.number("FALIGNMENT")) : -1);
  // Sorting makes the result independent of the order of dimensions in the file.
  std::ranges::sort(senses);
  EXPECT_EQ(senses, (std::vector{-1, 0, 1}));
  std::filesystem::remove(path);
}

TEST(debug_xmit, lists_ends_in_the_order_of_the_application) {
  const std::string path = path_of_test();
  application app;
  auto *older = app.point({}), *later = app.plane({0, 0, 3}, {0, 0, 1});
  app.distance(older, later, 7)->on_side(later, HXL3_HALF_SPACE_NEGATIVE);
  // As a variable, this distance is written with its present value, 3 from the origin to the plane
  // z = 3, and not with the 7 asked for. The other keeps its 7.
  app.value_of(app.distance(later, older, 7));
  ASSERT_TRUE(HXL3_debug_xmit(app.system(), path.c_str(), 0));
  const std::vector<record> records = read(path);
  const auto tag_of = [&](const std::string& name) {
    return std::ranges::find(records, name, &record::name)->tag;
  };
  // Each entry has the tags of both ends and the half space, with 0 if that field is absent. Only
  // the older dimension names a side.
  std::vector<std::vector<int>> ends;
  std::vector<double> values;
  for (const record& each : records) {
    if (each.has("VALUE")) values.push_back(each.number("VALUE"));
    if (each.has("FEND_2 TAG"))
      ends.push_back(
          {each.reference("FEND_1 TAG"), each.reference("FEND_2 TAG"), each.reference("FHALF_SPACE")});
  }
  const int point = tag_of("VERTEX"), plane = tag_of("WORK_PLANE");
  EXPECT_EQ(ends, (std::vector<std::vector<int>>{{plane, point, 0}, {point, plane, 4}})) << "newest first";
  EXPECT_EQ(values, (std::vector<double>{3, 7}));
  std::filesystem::remove(path);
}

TEST(debug_xmit, keeps_the_old_file_if_it_fails) {
  const std::string path = path_of_test();
  application app;
  app.point({1, 2, 3});
  // An empty path, a missing folder and a folder in place of a file can't be opened for writing.
  for (const char* bad : {"", "no/such/folder/model.xmt", "/"})
    EXPECT_FALSE(HXL3_debug_xmit(app.system(), bad, 5)) << bad;
  EXPECT_FALSE(HXL3_debug_xmit(app.system(), nullptr, 5));
  // This Linux device can be opened but refuses all data for lack of space, so the failure shows
  // only when writing. Other systems skip the check.
  if (std::filesystem::exists("/dev/full")) {
    EXPECT_FALSE(HXL3_debug_xmit(app.system(), "/dev/full", 5));
  }
  EXPECT_TRUE(HXL3_debug_xmit(app.system(), path.c_str(), 0));
  // A negative level gives a file of the same size as level 0. Appending to the first file would
  // have made it longer.
  const auto size = std::filesystem::file_size(path);
  EXPECT_TRUE(HXL3_debug_xmit(app.system(), path.c_str(), -1));
  EXPECT_EQ(std::filesystem::file_size(path), size) << "the second file replaces the first";
  std::filesystem::remove(path);
}

}  // namespace
