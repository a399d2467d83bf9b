#pragma once

#include <memory>
#include <string>

#include <OgreMesh.h>
#include <OgreSkeleton.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <samples/scenes/Shapes.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>

#include <vorl/application/ApplicationAbstract.h>

/// The rendering library as the program has it.
class RenderingLibrary
{
public:
    RenderingLibrary();
    ~RenderingLibrary();

private:
    TemporaryFolder m_home;
    Vorl::UniquePtr<Vorl::ApplicationAbstract> m_application;
};

/// Loads files with the rendering library's own serializers, as any of its programs does.
Ogre::MeshPtr LoadMesh( const std::string& path );
Ogre::SkeletonPtr LoadSkeleton( const std::string& path );

/// All positions of a mesh, sub-mesh after sub-mesh.
std::vector<Ogre::Vector3> GetPositions( const Ogre::Mesh& mesh );
std::vector<Ogre::Vector3> GetNormals( const Ogre::Mesh& mesh );

/// The same where an animation moves them.
std::vector<Ogre::Vector3> GetPositions(
    const Ogre::Mesh& mesh, Ogre::Skeleton& skeleton, const std::string& animation, float seconds );
