#include "Platform/Registry.h"

#include <QDir>
#include <QFile>
#include <QStringList>
#include <sqlite3.h>

#include "Platform/Locations.h"

namespace Tarvo::Platform {

using namespace Qt::StringLiterals;

namespace {

using TDatabase = std::unique_ptr<sqlite3, int (*)(sqlite3*)>;

constexpr int BusyTimeOut = 10000;  // milliseconds for which another program may keep the store to itself

// Keys are identified by their whole path, values by key and name, both in one letter case (LookUp).
constexpr char Schema[] = R"(
  CREATE TABLE Keys (
    LookUp TEXT PRIMARY KEY,
    Parent TEXT NOT NULL,
    Name TEXT NOT NULL);
  CREATE INDEX KeysByParent ON Keys (Parent, LookUp);
  CREATE TABLE KeyValues (
    Id INTEGER PRIMARY KEY,
    Key TEXT NOT NULL REFERENCES Keys (LookUp) ON DELETE CASCADE,
    LookUp TEXT NOT NULL,
    Name TEXT NOT NULL,
    Type INTEGER NOT NULL,
    Data BLOB NOT NULL,
    UNIQUE (Key, LookUp));
  PRAGMA user_version = 1;)";

// One SQL statement with its parameters. What fails gives no row.
class TStatement {
 public:
  template <class... T>
  explicit TStatement(sqlite3* database, const char* sql, const T&... parameters) {
    sqlite3_prepare_v2(database, sql, -1, &FStatement, nullptr);
    int index = 0;
    (Bind(++index, parameters), ...);
  }
  ~TStatement() { sqlite3_finalize(FStatement); }
  TStatement(const TStatement&) = delete;
  TStatement& operator=(const TStatement&) = delete;

  bool Next() { return sqlite3_step(FStatement) == SQLITE_ROW; }
  bool Run() { return sqlite3_step(FStatement) == SQLITE_DONE; }

  qint64 GetNumber(int column) const { return sqlite3_column_int64(FStatement, column); }
  QByteArray GetBytes(int column) const {
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(FStatement, column));
    return QByteArray(bytes, sqlite3_column_bytes(FStatement, column));
  }

 private:
  void Bind(int index, qint64 number) { sqlite3_bind_int64(FStatement, index, number); }
  void Bind(int index, const QByteArray& bytes) {
    sqlite3_bind_blob64(FStatement, index, bytes.constData(), quint64(bytes.size()), SQLITE_TRANSIENT);
  }
  void Bind(int index, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    sqlite3_bind_text64(FStatement, index, bytes.constData(), quint64(bytes.size()), SQLITE_TRANSIENT,
                        SQLITE_UTF8);
  }

  sqlite3_stmt* FStatement = nullptr;
};

// Several changes that other programs see at once. Without Commit nothing changes.
class TTransaction {
 public:
  explicit TTransaction(sqlite3* database) : FDatabase(database) {}
  ~TTransaction() {
    if (!sqlite3_get_autocommit(FDatabase)) TStatement(FDatabase, "ROLLBACK").Run();
  }
  bool Begin() { return TStatement(FDatabase, "BEGIN IMMEDIATE").Run(); }
  bool Commit() { return TStatement(FDatabase, "COMMIT").Run(); }

 private:
  sqlite3* FDatabase;
};

QString LookUpName(QString name) {
  for (QChar& c : name) c = c.toCaseFolded();
  return name;
}

// Empty for a number that is no root: projects can hold any.
QString RootPath(TRegistryRoot root) {
  switch (root) {
    case TRegistryRoot::ClassesRoot:
      return u"LocalMachine\\Software\\Classes"_s;
    case TRegistryRoot::CurrentUser:
      return u"CurrentUser"_s;
    case TRegistryRoot::LocalMachine:
      return u"LocalMachine"_s;
    case TRegistryRoot::Users:
      return u"Users"_s;
    case TRegistryRoot::CurrentConfig:
      return u"CurrentConfig"_s;
  }
  return {};
}

// The names of all keys from the root down to the one that the path means.
QStringList KeyNames(TRegistryRoot root, const QString& path, TRegistryView view) {
  const QString rootPath = RootPath(root);
  if (rootPath.isEmpty()) return {};
  QStringList names = (rootPath + u'\\' + path).split(u'\\', Qt::SkipEmptyParts);
  const QStringList start = LookUpName(names.mid(0, 3).join(u'\\')).split(u'\\');
  const bool isSoftware = start.size() > 1 && start[0] == u"localmachine" && start[1] == u"software";
  const bool isShared = start.size() > 2 && (start[2] == u"classes" || start[2] == u"wow6432node");
  if (view == TRegistryView::Bits32 && isSoftware && !isShared) names.insert(2, u"Wow6432Node"_s);
  return names;
}

bool HasKey(sqlite3* database, const QString& lookUp) {
  return TStatement(database, "SELECT 1 FROM Keys WHERE LookUp = ?", lookUp).Next();
}

bool AddKeys(sqlite3* database, const QStringList& names) {
  QString parent;
  for (const QString& name : names) {
    const QString lookUp = (parent.isEmpty() ? QString() : parent + u'\\') + LookUpName(name);
    if (!TStatement(database, "INSERT OR IGNORE INTO Keys VALUES (?, ?, ?)", lookUp, parent, name).Run())
      return false;
    parent = lookUp;
  }
  return true;
}

bool HasSchema(sqlite3* database) {
  TStatement version(database, "PRAGMA user_version");
  return version.Next() && version.GetNumber(0) > 0;
}

bool MakeSchema(sqlite3* database) {
  TTransaction transaction(database);
  if (!transaction.Begin()) return false;
  if (HasSchema(database)) return true;  // another program was faster
  if (sqlite3_exec(database, Schema, nullptr, nullptr, nullptr) != SQLITE_OK) return false;
  for (const TRegistryRoot root : {TRegistryRoot::ClassesRoot, TRegistryRoot::CurrentUser,
                                   TRegistryRoot::Users, TRegistryRoot::CurrentConfig})
    if (!AddKeys(database, KeyNames(root, {}, TRegistryView::Bits64))) return false;
  return transaction.Commit();
}

TDatabase OpenStore() {
  const QString folder = RegistryFolder();
  QDir().mkpath(folder);
  sqlite3* handle = nullptr;
  sqlite3_open(QFile::encodeName(folder + u"/registry.db"_s), &handle);
  TDatabase database(handle, sqlite3_close);
  sqlite3_busy_timeout(handle, BusyTimeOut);
  TStatement(handle, "PRAGMA foreign_keys = ON").Run();
  if (!HasSchema(handle) && !MakeSchema(handle)) database.reset();
  return database;
}

std::vector<QString> ReadNames(sqlite3* database, const char* sql, const QString& key) {
  std::vector<QString> names;
  for (TStatement found(database, sql, key); found.Next();)
    names.push_back(QString::fromUtf8(found.GetBytes(0)));
  return names;
}

}  // namespace

std::optional<TRegistryKey> TRegistryKey::Open(TRegistryRoot root, const QString& path, TAccess access,
                                               TRegistryView view) {
  const QStringList names = KeyNames(root, path, view);
  if (names.isEmpty()) return {};
  TDatabase database = OpenStore();
  if (!database) return {};
  if (access != TAccess::Read && sqlite3_db_readonly(database.get(), "main") != 0) return {};

  const QString lookUp = LookUpName(names.join(u'\\'));
  if (!HasKey(database.get(), lookUp)) {
    if (access != TAccess::Create) return {};
    TTransaction transaction(database.get());
    if (!transaction.Begin() || !AddKeys(database.get(), names) || !transaction.Commit()) return {};
  }
  return TRegistryKey(std::move(database), lookUp);
}

std::optional<TRegistryValue> TRegistryKey::GetValue(const QString& name) const {
  TStatement found(FDatabase.get(), "SELECT Type, Data FROM KeyValues WHERE Key = ? AND LookUp = ?", FLookUp,
                   LookUpName(name));
  if (!found.Next()) return {};
  return TRegistryValue{TRegistryType(found.GetNumber(0)), found.GetBytes(1)};
}

bool TRegistryKey::SetValue(const QString& name, const TRegistryValue& value) {
  return TStatement(FDatabase.get(),
                    "INSERT INTO KeyValues (Key, LookUp, Name, Type, Data) VALUES (?, ?, ?, ?, ?) "
                    "ON CONFLICT (Key, LookUp) DO UPDATE SET Type = excluded.Type, Data = excluded.Data",
                    FLookUp, LookUpName(name), name, qint64(value.Type), value.Data)
      .Run();
}

bool TRegistryKey::DeleteValue(const QString& name) {
  TStatement statement(FDatabase.get(), "DELETE FROM KeyValues WHERE Key = ? AND LookUp = ?", FLookUp,
                       LookUpName(name));
  return statement.Run() && sqlite3_changes(FDatabase.get()) > 0;
}

bool TRegistryKey::DeleteKey(const QString& name) {
  TStatement statement(
      FDatabase.get(),
      "DELETE FROM Keys WHERE LookUp = ?1 AND NOT EXISTS (SELECT 1 FROM Keys WHERE Parent = ?1)",
      FLookUp + u'\\' + LookUpName(name));
  return statement.Run() && sqlite3_changes(FDatabase.get()) > 0;
}

std::vector<QString> TRegistryKey::GetValueNames() const {
  return ReadNames(FDatabase.get(), "SELECT Name FROM KeyValues WHERE Key = ? ORDER BY Id", FLookUp);
}

std::vector<QString> TRegistryKey::GetKeyNames() const {
  return ReadNames(FDatabase.get(), "SELECT Name FROM Keys WHERE Parent = ? ORDER BY LookUp", FLookUp);
}

}  // namespace Tarvo::Platform
