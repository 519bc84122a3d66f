// An A* search over a band of nodes along the straight line.
#include "tools/select/live_wire.h"

#include <cmath>

namespace tools {
namespace {

// Finds a way between two points that costs little where it runs along an edge, and picks a corner
// of a finished way as an anchor. FindEdgePath turns away requests that have no way and builds a
// LiveWireSearch, whose constructor lays out nodes_ as a grid beside the straight line. Run then
// takes the best node from open_, while Reach prices its neighbours with StepCost and keeps open_
// sorted through Insert or Improve. PathTo follows the parents back to the start. ChooseAutoAnchor
// works on the path alone, with the same edge map.
constexpr int32_t kHalfWidth = 10;
constexpr int32_t kColumns = 2 * kHalfWidth + 1;

// The costs of a step, for each pixel of its length.
constexpr double kOffCrestCost = 0.2;
constexpr int32_t kFullStrength = 1000;
constexpr double kWeaknessCost = 0.0001; // for each unit of strength that is missing
constexpr double kCrossingCost = 0.6;    // at each of its ends, when it goes straight across the edge
constexpr double kEstimatedCost = 0.2;   // of the rest of the way

// What a corner needs to become an anchor.
constexpr int64_t kAnchorDistance = 20;
constexpr double kAnchorMagnitude = 32;
constexpr double kAnchorCurvature = 0.5;

constexpr int32_t kNoNode = -1;

struct Node {
    POINT point = {};
    double cost = 0;     // from the start
    double estimate = 0; // of the whole way through here
    int32_t parent = kNoNode;
    bool isOpen = false, isClosed = false;
    std::optional<EdgeMeasure> edge;
};

double Length(double x, double y) {
    return std::sqrt(x * x + y * y);
}

// 0 for a step along the edge, 1 across it or where there is none.
double Crossing(const EdgeMeasure& edge, int32_t x, int32_t y) {
    // The size of (dx, dy) times the length of the step, so the result is the cosine of the angle
    // between them: (3, 4) and a step of (1, 0) give 3 / 5 = 0.6.
    const double root =
        std::sqrt(static_cast<double>(edge.dx * edge.dx + edge.dy * edge.dy) * (x * x + y * y));
    return root > 0 ? std::abs(edge.dx * x + edge.dy * y) / root : 1;
}

class LiveWireSearch {
public:
    LiveWireSearch(EdgeMap& edges, POINT start, POINT end) : edges_(edges), start_(start), end_(end) {
        const bool isSteep = std::abs(end.y - start.y) >= std::abs(end.x - start.x);
        const auto along = isSteep ? &POINT::y : &POINT::x, across = isSteep ? &POINT::x : &POINT::y;
        const int32_t length = end.*along - start.*along;
        // At most 1 in size, because along is the longer axis; length is not 0, since FindEdgePath
        // has ruled out equal points. From (0, 0) to (40, 10) it is 0.25, and row 8 has its middle
        // at y = 2.
        const double slope = static_cast<double>(end.*across - start.*across) / length;
        rows_ = std::abs(length) + 1;
        nodes_.resize(static_cast<size_t>(rows_) * kColumns);
        for (int32_t row = 0; row < rows_; row++) {
            const int32_t way = length < 0 ? -row : row;
            const auto middle = static_cast<int32_t>(way * slope + start.*across);
            for (int32_t column = 0; column < kColumns; column++) {
                Node& node = nodes_[row * kColumns + column];
                node.point.*along = start.*along + way;
                node.point.*across = middle - kHalfWidth + column;
                node.isClosed = !Contains(edges.Bounds(), node.point);
            }
        }
    }

    Path Run() {
        open_.push_back(kHalfWidth);
        while (!open_.empty()) {
            const int32_t index = open_.back();
            open_.pop_back();
            Node& node = nodes_[index];
            node.isOpen = false;
            node.isClosed = true;
            if (node.point.x == end_.x && node.point.y == end_.y)
                return PathTo(index);
            const int32_t row = index / kColumns, column = index % kColumns;
            // Neighbours are taken by row and column, not by pixel: on a diagonal line the middle
            // moves by one in each row, so the next column of the next row can lie two pixels
            // across.
            for (int32_t i = std::max(row - 1, 0); i <= std::min(row + 1, rows_ - 1); i++)
                for (int32_t j = std::max(column - 1, 0); j <= std::min(column + 1, kColumns - 1); j++)
                    if (!nodes_[i * kColumns + j].isClosed)
                        Reach(i * kColumns + j, index);
        }
        return {};
    }

private:
    // Measured on first use and then kept, since a node is looked at from several neighbours. The
    // reference stays good because nodes_ is not resized after the constructor.
    const EdgeMeasure& EdgeOf(Node& node) {
        return node.edge ? *node.edge : node.edge.emplace(edges_.MeasureAt(node.point));
    }

    double DistanceToLine(POINT point) const {
        const double dx = end_.x - start_.x, dy = end_.y - start_.y;
        return std::abs(dy * (point.x - start_.x) - dx * (point.y - start_.y)) / Length(dx, dy);
    }

    double StepCost(Node& from, Node& to) {
        const int32_t x = to.point.x - from.point.x, y = to.point.y - from.point.y;
        const EdgeMeasure& edge = EdgeOf(to);
        // On the line, a crest of strength 600 that is followed costs 400 * 0.0001 = 0.04 for each
        // pixel, and a place with no edge at all 0.2 + 0.1 + 0.6 + 0.6 = 1.5.
        const double weakness =
            (edge.isCrest ? 0 : kOffCrestCost) + (kFullStrength - edge.strength) * kWeaknessCost;
        return (weakness + kCrossingCost * Crossing(EdgeOf(from), x, y) +
                kCrossingCost * Crossing(edge, x, y) + DistanceToLine(to.point) / kHalfWidth) *
               Length(x, y);
    }

    void Reach(int32_t index, int32_t parent) {
        Node& node = nodes_[index];
        const double cost = nodes_[parent].cost + StepCost(nodes_[parent], node);
        const double estimate = cost + kEstimatedCost * Length(node.point.x - end_.x, node.point.y - end_.y);
        // Both estimates hold the same rest of the way, so this compares the costs. A node that is
        // not open has no estimate to beat.
        if (node.isOpen && estimate >= node.estimate)
            return;
        node.cost = cost;
        node.estimate = estimate;
        node.parent = parent;
        // The estimate must be stored before this, as both calls sort by it.
        std::exchange(node.isOpen, true) ? Improve(index) : Insert(index);
    }

    // Among equals it is taken first, unless they are the worst of the list.
    void Insert(int32_t index) {
        const double estimate = nodes_[index].estimate;
        const auto isNoBetter = [&](int32_t other) { return nodes_[other].estimate >= estimate; };
        const bool isWorst = open_.empty() || estimate >= nodes_[open_.front()].estimate;
        open_.insert(isWorst ? open_.begin() : std::ranges::partition_point(open_, isNoBetter), index);
    }

    void Improve(int32_t index) {
        const auto isWorse = [&](int32_t other) { return nodes_[other].estimate > nodes_[index].estimate; };
        const auto place = std::ranges::find(open_, index);
        // Only entries behind it can now be worse: in 9, 7, 5, 3 a first entry lowered to 4 moves
        // back to give 7, 5, 4, 3.
        std::rotate(place, place + 1, std::partition_point(place + 1, open_.end(), isWorse));
    }

    Path PathTo(int32_t index) const {
        Path path;
        for (; index != kNoNode; index = nodes_[index].parent)
            path.push_back(nodes_[index].point);
        std::ranges::reverse(path);
        return path;
    }

    EdgeMap& edges_;
    const POINT start_, end_;
    int32_t rows_;              // one for each pixel in the direction in which the line is longer
    std::vector<Node> nodes_;   // row by row
    std::vector<int32_t> open_; // the best estimate last
};

} // namespace

Path FindEdgePath(EdgeMap& edges, POINT start, POINT end) {
    if ((start.x == end.x && start.y == end.y) || !Contains(edges.Bounds(), end))
        return {};
    return LiveWireSearch(edges, start, end).Run();
}

std::optional<size_t> ChooseAutoAnchor(EdgeMap& edges, const Path& path) {
    std::optional<size_t> sharpest;
    double most = kAnchorCurvature;
    for (size_t i = 0; i < path.size(); i++) {
        if (SquaredDistance(path[i], path[0]) <= kAnchorDistance * kAnchorDistance)
            continue;
        const EdgeCurvature edge = edges.CurvatureAt(path[i]);
        if (edge.magnitude > kAnchorMagnitude && edge.curvature > most) {
            most = edge.curvature;
            sharpest = i;
        }
    }
    // When the last point is the sharpest there is no anchor, even if a lesser corner comes before
    // it. For an empty path size() - 1 wraps round, but sharpest is empty then and is returned as
    // it is.
    return sharpest == path.size() - 1 ? std::nullopt : sharpest;
}

} // namespace tools
