// What the integration server says of the build that a run belongs to. It writes a file; the host loads that
// before the run, and scripts read it as "Corvand":
//
//   If Corvand.IsRunningUnderCorvand Then Action.LogInfo Corvand.Build.Version.DotNet.Major
#pragma once

#include <vector>

#include "Utils/Objects/Object.h"

namespace Tarvo {

class TXMLNode;

// A part of the context, read from its element of the file. Without one, it is empty.
class TFCorvandContextBase : public TObject {
 public:
  // A field as the class table reads it, so that scripts cannot set it.
  template <auto Field>
  decltype(auto) Get() const {
    return Read(Field);
  }

 private:
  template <class T, class V>
  const V& Read(V T::*field) const {
    return static_cast<const T&>(*this).*field;
  }
};

// Items that scripts read by their number, from 0.
class TCorvandContextCollection : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TCorvandContextCollection, TFCorvandContextBase>& c);

  virtual qsizetype GetCount() const = 0;

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;

 protected:
  virtual std::shared_ptr<TObject> GetObject(qsizetype index) const = 0;
  virtual std::shared_ptr<TObject> Find(QStringView key) const;  // none when there is none
};

template <class T>
class TCorvandContextItems : public TCorvandContextCollection {
 public:
  explicit TCorvandContextItems(const std::vector<TXMLNode>& elements) {
    for (const TXMLNode& element : elements) FItems.push_back(New<T>(element));
  }

  qsizetype GetCount() const override { return std::ssize(FItems); }
  const std::vector<std::shared_ptr<T>>& GetItems() const { return FItems; }

 protected:
  std::shared_ptr<TObject> GetObject(qsizetype index) const override { return FItems[size_t(index)]; }

 private:
  std::vector<std::shared_ptr<T>> FItems;
};

class TKQCorvandContextFile : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextFile, TFCorvandContextBase>& c);
  explicit TKQCorvandContextFile(const TXMLNode& element);

  const QString ChangeSetID, Filename, RelativePath, RelativePathToFile, RepositoryPath;
  const QString Action, ActionName, Version;
  const TDateTime Date;
};
using TKQCorvandContextFiles = TCorvandContextItems<TKQCorvandContextFile>;

class TKQCorvandContextIssue : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextIssue, TFCorvandContextBase>& c);
  explicit TKQCorvandContextIssue(const TXMLNode& element);

  const QString URL, Name, UserName, UserFullname, Params;
};
using TKQCorvandContextIssues = TCorvandContextItems<TKQCorvandContextIssue>;

class TKQCorvandContextRepository : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextRepository, TFCorvandContextBase>& c);
  explicit TKQCorvandContextRepository(const TXMLNode& element);

  const QString Name;
};

class TKQCorvandContextBranch : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextBranch, TFCorvandContextBase>& c);
  explicit TKQCorvandContextBranch(const TXMLNode& element);

  const QString BranchName, DisplayName;
};

class TKQCorvandContextUser : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextUser, TFCorvandContextBase>& c);
  explicit TKQCorvandContextUser(const TXMLNode& element);

  const QString Name, Fullname, FirstName, Surname;
};

// A commit that is new in this build.
class TKQCorvandContextChangeSet : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextChangeSet, TFCorvandContextBase>& c);
  explicit TKQCorvandContextChangeSet(const TXMLNode& element);

  const QString RepoChangeSetID, Comment;
  const TDateTime Created;
  const bool TriggeredBuild;
  const std::shared_ptr<TKQCorvandContextFiles> Files;
  const std::shared_ptr<TKQCorvandContextIssues> Issues;
  const std::shared_ptr<TKQCorvandContextRepository> Repository;
  const std::shared_ptr<TKQCorvandContextBranch> Branch;
  const std::shared_ptr<TKQCorvandContextUser> User;
};
using TKQCorvandContextChangeSets = TCorvandContextItems<TKQCorvandContextChangeSet>;

// A project or one of its configurations.
class TKQCorvandContextProject : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextProject, TFCorvandContextBase>& c);
  explicit TKQCorvandContextProject(const TXMLNode& element);

  const QString ID, Name, Slug;
};

// The four numbers of a version under the names that they have in .NET, and in Windows.
class TKQCorvandContextVersionDotNet : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextVersionDotNet, TFCorvandContextBase>& c);
  TKQCorvandContextVersionDotNet(int major, int minor, int third, int fourth)
      : Major(major), Minor(minor), Build(third), Revision(fourth) {}

  const int Major, Minor, Build, Revision;
};

class TKQCorvandContextVersionWindows : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextVersionWindows, TFCorvandContextBase>& c);
  TKQCorvandContextVersionWindows(int major, int minor, int third, int fourth)
      : Major(major), Minor(minor), Release(third), Build(fourth) {}

  const int Major, Minor, Release, Build;
};

class TKQCorvandContextVersion : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextVersion, TFCorvandContextBase>& c);
  explicit TKQCorvandContextVersion(const QString& text);  // all numbers are 0 when it has more than four

  std::shared_ptr<TKQCorvandContextVersionDotNet> DotNet;
  std::shared_ptr<TKQCorvandContextVersionWindows> Windows;
};

class TKQCorvandContextBuild : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextBuild, TFCorvandContextBase>& c);
  explicit TKQCorvandContextBuild(const TXMLNode& element);

  const int ID, BuildNumber, Elapsed, TimeOnQueue;
  const bool HasNewChanges;
  const QString Priority, StartedBy, WorkspacePath, VersionString;
  const TDateTime StartedAt;
  const std::shared_ptr<TKQCorvandContextChangeSets> ChangeSets;
  const std::shared_ptr<TKQCorvandContextProject> Project, Configuration;
  const std::shared_ptr<TKQCorvandContextVersion> Version;
};

class TKQCorvandContextBuildRepo : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextBuildRepo, TFCorvandContextBase>& c);
  explicit TKQCorvandContextBuildRepo(const TXMLNode& element);

  const QString RepoName, BranchDisplayName, Branch, RepoType, URL;
};
using TKQCorvandContextBuildRepos = TCorvandContextItems<TKQCorvandContextBuildRepo>;

class TKQCorvandContextAgentProperty : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextAgentProperty, TFCorvandContextBase>& c);
  explicit TKQCorvandContextAgentProperty(const TXMLNode& element);

  const QString PropertyName, Namespace, Value;
  const bool IsUserSupplied;
};

// Scripts read them by name too.
class TKQCorvandContextAgentProperties : public TCorvandContextItems<TKQCorvandContextAgentProperty> {
 public:
  using TCorvandContextItems::TCorvandContextItems;

 protected:
  std::shared_ptr<TObject> Find(QStringView key) const override;
};

class TKQCorvandContextVariable : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContextVariable, TFCorvandContextBase>& c);
  explicit TKQCorvandContextVariable(const TXMLNode& element);  // raises when it has no name

  const QString Name, Value;
};

class TKQCorvandContextVariables : public TCorvandContextItems<TKQCorvandContextVariable> {
 public:
  static void Describe(TClass<TKQCorvandContextVariables, TCorvandContextCollection>& c);
  using TCorvandContextItems::TCorvandContextItems;

  std::shared_ptr<TKQCorvandContextVariable> GetVariableByName(const QString& name) const;  // or none

 private:
  TVariant GetVariableFromScript(const QString& name) const;
};

// The whole. It is loaded before runs, and only read by them.
class TKQCorvandContext : public TFCorvandContextBase {
 public:
  static void Describe(TClass<TKQCorvandContext, TFCorvandContextBase>& c);
  TKQCorvandContext();

  // False when there is no such file or it is no context, and nothing changes; or when it is one of another
  // version, and the context is empty but for its errors. Raises for a broken value, and nothing changes.
  bool LoadFromFile(const QString& fileName);
  void Clear();

  const QString& GetErrors() const { return FState.Errors; }
  bool GetIsRunningUnderCorvand() const { return FState.IsLoaded; }
  const std::shared_ptr<TKQCorvandContextBuild>& GetBuild() const {
    return FState.Build;
  }  // none without one
  const std::shared_ptr<TKQCorvandContextBuildRepos>& GetRepos() const { return FState.Repos; }
  const std::shared_ptr<TKQCorvandContextAgentProperties>& GetAgentProperties() const {
    return FState.AgentProperties;
  }
  const std::shared_ptr<TKQCorvandContextVariables>& GetVariables() const { return FState.Variables; }
  bool GetAutoLoadVariables() const { return FState.AutoLoadVariables; }

 private:
  struct TState {
    QString Errors;
    bool IsLoaded = false, AutoLoadVariables = false;
    std::shared_ptr<TKQCorvandContextBuild> Build;
    std::shared_ptr<TKQCorvandContextBuildRepos> Repos;
    std::shared_ptr<TKQCorvandContextAgentProperties> AgentProperties;
    std::shared_ptr<TKQCorvandContextVariables> Variables;
  };

  static TState ReadState(const TXMLNode& context);

  TState FState;
};

// The context of this process.
const std::shared_ptr<TKQCorvandContext>& CorvandContext();

}  // namespace Tarvo
