// Opens projects of MSBuild for the pages that offer their targets and properties.
using System.Linq;
using Microsoft.Build.BuildEngine;

namespace Kelquin.ProjectHelper {

public class ProjectHelper {
  Engine engine;
  Project project;

  public void Initialise(string folder) { engine = new Engine(folder); }

  public void Load(string path) {
    project = new Project(engine);
    project.Load(path);
  }

  public string DefaultTargets { get { return project.DefaultTargets; } }

  public string[] GetTargetNames(bool includeImported) {
    return project.Targets.Cast<Target>()
        .Where(target => includeImported || !target.IsImported)
        .Select(target => target.Name)
        .ToArray();
  }

  public string[] GetPropertyNames(bool includeImported) {
    return project.PropertyGroups.Cast<BuildPropertyGroup>()
        .Where(group => includeImported || !group.IsImported)
        .SelectMany(group => group.Cast<BuildProperty>())
        .Select(property => property.Name)
        .Distinct()
        .ToArray();
  }
}

}
