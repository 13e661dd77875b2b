// Small databases, each in one file of its own.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <stdexcept>
#include <unordered_map>
#include <utility>
#include <variant>

#include <QString>

#include "Platform/NewFile.h"

struct sqlite3;
struct sqlite3_stmt;

namespace Tarvo::Platform {

class EDatabaseError : public std::runtime_error {
 public:
  enum class TKind {
    Locked,   // by another connection
    Damaged,  // or no database at all
    Rule,     // a row breaks a rule of its table; the others are safe
    Other     // missing rights, a full disk, a wrong statement
  };
  EDatabaseError(TKind kind, const std::string& message) : std::runtime_error(message), FKind(kind) {}
  TKind GetKind() const { return FKind; }

 private:
  TKind FKind;
};

using TDatabaseValue = std::variant<std::nullptr_t, qint64, double, QString>;
using TDatabaseValues = std::initializer_list<TDatabaseValue>;

// The rows of a query, one at a time:
//
//   for (auto rows = database.Query("SELECT Name FROM People WHERE Age > ?", {18}); rows.Next();)
//     names.push_back(rows.GetText(0));
class TDatabaseRows {
 public:
  ~TDatabaseRows();
  TDatabaseRows(TDatabaseRows&& other) noexcept
      : FStatement(std::exchange(other.FStatement, nullptr)), FIsShared(other.FIsShared) {}
  TDatabaseRows& operator=(TDatabaseRows&&) = delete;

  bool Next();
  bool IsNull(int column) const;
  qint64 GetNumber(int column) const;  // 0 for an empty field, like GetReal
  double GetReal(int column) const;
  QString GetText(int column) const;

 private:
  friend class TDatabase;
  TDatabaseRows(sqlite3_stmt* statement, bool isShared) : FStatement(statement), FIsShared(isShared) {}

  sqlite3_stmt* FStatement;
  bool FIsShared;  // kept by the database for the next time
};

// Everything raises EDatabaseError when it fails. Statements are literals: their compiled forms are kept
// under their addresses. Beside the functions of SQL there is HasText(text, part), which ignores the case of
// all letters. Not for several threads at once.
class TDatabase {
 public:
  // Makes a missing file, unless read-only. Nobody else can open the database until it is closed.
  TDatabase(const QString& fileName, bool isReadOnly, const TFileModel& model = {});
  ~TDatabase();
  TDatabase(const TDatabase&) = delete;
  TDatabase& operator=(const TDatabase&) = delete;

  void RunScript(const char* statements);
  void Run(const char* statement, TDatabaseValues values = {});
  qint64 Insert(const char* statement, TDatabaseValues values);  // the number of the new row
  TDatabaseRows Query(const char* statement, TDatabaseValues values = {});
  qint64 QueryNumber(const char* statement, TDatabaseValues values = {});  // 0 when there is no row

  bool IsInTransaction() const;
  bool HasMoved() const;  // the file was deleted, or has another name now

 private:
  sqlite3* FDatabase = nullptr;
  std::unordered_map<const char*, sqlite3_stmt*> FStatements;
};

// What is written gets lost, unless it is committed. Within a transaction, it is a part of that one.
class TDatabaseTransaction {
 public:
  explicit TDatabaseTransaction(TDatabase& database) : FDatabase(database) {
    FDatabase.Run("SAVEPOINT Transaction_");
  }
  ~TDatabaseTransaction();
  TDatabaseTransaction(const TDatabaseTransaction&) = delete;
  TDatabaseTransaction& operator=(const TDatabaseTransaction&) = delete;
  void Commit();

 private:
  TDatabase& FDatabase;
  bool FIsOpen = true;
};

}  // namespace Tarvo::Platform
