#pragma once

#include <algorithm>
#include <stdexcept>
#include <vector>

// Numbers that are counted from any first index.
class TmDoubleArray {
 public:
  TmDoubleArray(int count, int low) : values_(count), low_(low) {}

  double Get(int index) const { return values_[place(index)]; }
  void Set(int index, double value) { values_[place(index)] = value; }
  void Fill(double value) { std::ranges::fill(values_, value); }
  int High() const { return low_ + int(values_.size()) - 1; }

 private:
  size_t place(int index) const {
    if (index < low_ || index > High()) throw std::out_of_range("There is no number " + std::to_string(index));
    return index - low_;
  }

  std::vector<double> values_;
  int low_;
};
