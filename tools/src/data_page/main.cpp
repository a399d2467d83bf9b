// data_page FILE            writes what game data may say, from the types that this program is linked with
// data_page --check FILE    tells whether the file still says that

#include <cstring>
#include <fstream>
#include <iostream>
#include <sstream>

#include <data_page/Page.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>

int main( int count, char** arguments )
{
    const bool isCheck = count == 3 && std::strcmp( arguments[1], "--check" ) == 0;
    if ( count != 2 && !isCheck )
    {
        std::cerr << "Usage: data_page [--check] FILE\n";
        return EXIT_FAILURE;
    }
    const char* const path = arguments[count - 1];
    Vorl::GetTypeRegistrar().RunAll( Vorl::GetTypeRegistry() );
    const std::string page = DataPage::WritePage();
    if ( !isCheck )
    {
        std::ofstream file( path, std::ios::binary );
        if ( file << page << std::flush )
            return EXIT_SUCCESS;
        std::cerr << path << " cannot be written\n";
        return EXIT_FAILURE;
    }
    std::ifstream file( path, std::ios::binary );
    std::istringstream wanted( page );
    std::string line, own;
    for ( int number = 1; std::getline( wanted, line ); ++number )
        if ( !std::getline( file, own ) || own != line )
        {
            std::cerr << path << ':' << number << ": `" << own << "` should be `" << line << "`\n"
                      << "The types have changed. Write the page anew: " << arguments[0] << ' ' << path
                      << '\n';
            return EXIT_FAILURE;
        }
    if ( std::getline( file, own ) )
    {
        std::cerr << path << " goes on behind its end: " << own << '\n';
        return EXIT_FAILURE;
    }
    return EXIT_SUCCESS;
}
