// Queries in the style of JSONPath.
//
//   $.store..price          every "price" below "store"
//   $.books[0,2]  [1:]  [*]  items by index, a slice, all items
//   $.books[?(@.price < 10 && @.title contains 'C++')].title
#pragma once

#include <memory>
#include <vector>

#include "Yaml/Collections.h"

namespace Tarvo::Yaml {

struct TPathOperator;

// One path, read once and run as often as wanted. Matches are the values themselves, in the order in which
// they are found; the result has the start value as its parent.
class TYAMLPathProcessor {
 public:
  explicit TYAMLPathProcessor(const QString& expression);  // raises EYAMLPathError
  ~TYAMLPathProcessor();

  std::shared_ptr<TYAMLSequence> Query(const std::shared_ptr<TYAMLValue>& root) const;
  bool QuerySingle(const std::shared_ptr<TYAMLValue>& root, std::shared_ptr<TYAMLValue>& match) const;

  // An empty path matches nothing. Without a match, QuerySingle gives a null value.
  static std::shared_ptr<TYAMLSequence> Query(const std::shared_ptr<TYAMLValue>& root,
                                              const QString& expression);
  static bool QuerySingle(const std::shared_ptr<TYAMLValue>& root, const QString& expression,
                          std::shared_ptr<TYAMLValue>& match);

 private:
  std::vector<TPathOperator> FOperators;
};

}  // namespace Tarvo::Yaml
